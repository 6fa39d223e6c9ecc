#include "resourceIdentifiers.h"

KV_REGISTER_CLASS(nKVOVR100::tBRXCartridgeLineFilterIdentifier);
KV_REGISTER_CLASS(nKVOVR100::tChangeDetectionResourceIdentifier);
KV_REGISTER_CLASS(nKVOVR100::tReaderWriterResourceIdentifier);
