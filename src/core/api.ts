// What apps import of this folder, from "@lumaro/frontend" in the page and from "@lumaro/backend" in the backend.

export { ByteStream } from "#core/bytes/ByteStream.ts";
export { type TypedArrayBuilderOptions, Uint8ArrayBuilder, Uint32ArrayBuilder } from "#core/bytes/TypedArrayBuilder.ts";
export { utf8ToString } from "#core/bytes/utf8ToString.ts";
export * from "#core/collections/compare.ts";
export { Dictionary, type DictionaryEntry } from "#core/collections/Dictionary.ts";
export { IndexMap } from "#core/collections/IndexMap.ts";
export {
  LRUCache,
  LRUDictionary,
  type LRUEntry,
  type LRUEntryContainer,
  LRUMap,
} from "#core/collections/LRUCache.ts";
export { OrderedSet, ReadonlyOrderedSet } from "#core/collections/OrderedSet.ts";
export { partitionArray } from "#core/collections/partitionArray.ts";
export {
  type CloneFunction,
  DuplicatePolicy,
  type LowerBound,
  lowerBoundOfEquivalent,
  ReadonlySortedArray,
  SortedArray,
  shallowClone,
} from "#core/collections/SortedArray.ts";
export { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
export { DbOpcode } from "#core/database/DbOpcode.ts";
export { DbResult } from "#core/database/DbResult.ts";
export { OpenMode } from "#core/database/OpenMode.ts";
export { DisposableList, FuncDisposable } from "#core/disposal/DisposableList.ts";
export { type IDisposable, isDisposable } from "#core/disposal/dispose.ts";
export { using } from "#core/disposal/using.ts";
export { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
export { CorvaneError, type ErrorProps, type StatusError } from "#core/errors/CorvaneError.ts";
export { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
export { DaxelError, type DaxelErrorId, type DaxelErrorProps } from "#core/errors/DaxelError.ts";
export { GeoServiceStatus } from "#core/errors/GeoServiceStatus.ts";
export type { LoggingMetaData } from "#core/errors/LoggingMetaData.ts";
export { memberName } from "#core/errors/memberName.ts";
export { RpcInterfaceStatus } from "#core/errors/RpcInterfaceStatus.ts";
export { StatusCategory, type StatusCategoryHandler } from "#core/errors/StatusCategory.ts";
export { type UnexpectedErrorHandler, UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
export { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
export { VarnixStatus } from "#core/errors/VarnixStatus.ts";
export { AsyncQoEvent } from "#core/events/AsyncQoEvent.ts";
export { type Listener, QoEvent } from "#core/events/QoEvent.ts";
export { QoEventList } from "#core/events/QoEventList.ts";
export { QoUiEvent } from "#core/events/QoUiEvent.ts";
export { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
export { Guid, type GuidString } from "#core/ids/Guid.ts";
export { Id64, type Id64Arg, type Id64Array, type Id64Set, type Uint32Pair } from "#core/ids/Id64.ts";
export {
  fromLocalAndBriefcaseIds,
  fromString,
  fromUint32Pair,
  getLowerUint32,
  getUpperUint32,
  type Id64String,
  isId64,
  isValidId64,
} from "#core/ids/id64Text.ts";
export { MutableCompressedId64Set } from "#core/ids/MutableCompressedId64Set.ts";
export { OrderedId64Array } from "#core/ids/OrderedId64Array.ts";
export { OrderedId64Iterable } from "#core/ids/OrderedId64Iterable.ts";
export { Uint32Map } from "#core/ids/Uint32Map.ts";
export { Uint32Set } from "#core/ids/Uint32Set.ts";
export { getFlatEntries, isValidPrimitiveArray, type TraceAttributeValue } from "#core/json/getFlatEntries.ts";
export { JsonUtils } from "#core/json/JsonUtils.ts";
export { CorvaneLoggerCategory } from "#core/logging/CorvaneLoggerCategory.ts";
export { type LogFunction, Logger, type LoggerLevelsConfig } from "#core/logging/Logger.ts";
export { LogLevel } from "#core/logging/LogLevel.ts";
export { PerfLogger } from "#core/logging/PerfLogger.ts";
export { AbandonedError } from "#core/time/AbandonedError.ts";
export { firstNPromises } from "#core/time/firstNPromises.ts";
export { OneAtATimeAction } from "#core/time/OneAtATimeAction.ts";
export { PromiseWithAbandon } from "#core/time/PromiseWithAbandon.ts";
export { QoDuration } from "#core/time/QoDuration.ts";
export { QoTimePoint } from "#core/time/QoTimePoint.ts";
export { StopWatch } from "#core/time/StopWatch.ts";
export { wrapTimerCallback } from "#core/time/wrapTimerCallback.ts";
export { YieldManager, type YieldManagerOptions } from "#core/time/YieldManager.ts";
