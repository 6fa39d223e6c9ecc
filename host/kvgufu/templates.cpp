#include "kvrvts/tCaseInsensitiveBasicString.h"

template class tVector<u8>;
template class tVector<i32>;
template class tVector<u32>;
template class tVector<f64>;
template class tBasicString<char>;
template class tBasicString<char16_t>;
template class tVector<tNString>;
template class tVector<tWString>;
template class nKVRVTS100::tCaseInsensitiveBasicString<char16_t>;
template class tVector<tCIWString>;
