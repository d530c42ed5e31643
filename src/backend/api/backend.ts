// What the backend parts of apps import from "@lumaro/backend": models and their elements, and the host of the apps.
export { host } from "#backend/apps/AppBackends.ts";
export {
  ChannelAdmin,
  ChannelAdmin as ChannelControl,
  type ChannelSubjectArgs,
  type ChannelUpgradeArgs,
} from "#backend/db/access/ChannelAdmin.ts";
export { type LockControl, LockOrigin, type LockRecord, type LocksToAcquire } from "#backend/db/access/LockControl.ts";
export type { DependencyArg, EntityObject } from "#backend/db/classes/BehaviorClass.ts";
export { ClassRegistry } from "#backend/db/classes/ClassRegistry.ts";
export type { PropertyMetaData } from "#backend/db/classes/EntityMetaData.ts";
export { EntityReferenceSet, EntityReferences } from "#backend/db/classes/EntityReferences.ts";
export { Schema } from "#backend/db/classes/Schema.ts";
export { createFontFile } from "#backend/db/fonts/createFontFile.ts";
export type { FontDescriptor, FontFile, VarnixDbFonts } from "#backend/db/fonts/VarnixDbFonts.ts";
export type { EntityQueryParams } from "#backend/db/instances/queryEntityIds.ts";
export type { OpenDbOptions } from "#backend/db/openQvfDb.ts";
export {
  performQuickIntegrityCheck,
  type QuickIntegrityCheckResultRow,
} from "#backend/db/performQuickIntegrityCheck.ts";
export { SchemaSync } from "#backend/db/schemas/SchemaSync.ts";
export { EditTxn, type ViewStoreProps } from "#backend/db/txn/EditTxn.ts";
export { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
export { type CloseOptions, type ComputedExtents, type SaveChangesArgs, VarnixDb } from "#backend/db/VarnixDb.ts";
export { ViewStore } from "#backend/db/views/ViewStore.ts";
export { AnnotationTextStyle, type AnnotationTextStyleProps } from "#backend/elements/AnnotationTextStyle.ts";
export {
  AuxCoordSystem,
  AuxCoordSystem2d,
  type AuxCoordSystem2dProps,
  AuxCoordSystem3d,
  AuxCoordSystemSpatial,
} from "#backend/elements/AuxCoordSystem.ts";
export { debugSnapPoints } from "#backend/elements/annotations/appendTextAnnotationGeometry.ts";
export { computeFrame, computeIntervalPoints } from "#backend/elements/annotations/computeFrame.ts";
export { createFieldFormatting } from "#backend/elements/annotations/fieldFormatting.ts";
export { layoutTextBlock, type TextBlockLayout } from "#backend/elements/annotations/TextBlockLayout.ts";
export { TextStyleResolver } from "#backend/elements/annotations/TextStyleResolver.ts";
export {
  createUpdateContext,
  registerFormatSet,
  updateField,
  updateFields,
} from "#backend/elements/annotations/updateFields.ts";
export {
  DefinitionContainer,
  DefinitionElement,
  type DefinitionElementProps,
  DefinitionGroup,
  DefinitionSet,
  DisplayStyle,
  DisplayStyle2d,
  DisplayStyle3d,
  GeometryPart,
  type GeometryPartProps,
  LineStyle,
  PhysicalMaterial,
  RecipeDefinitionElement,
  SubCategory,
} from "#backend/elements/DefinitionElement.ts";
export { Document, Drawing, SheetTemplate, type SheetTemplateProps } from "#backend/elements/Document.ts";
export {
  Element,
  type OnElementIdArg,
  type OnElementInsertArg,
  type OnElementsDeletedArg,
  type OnElementUpdateArg,
  type OnElementWrittenArg,
  type OnSubModelIdArg,
  type OnSubModelInsertArg,
} from "#backend/elements/Element.ts";
export {
  ChannelRootAspect,
  ElementAspect,
  ElementMultiAspect,
  ElementUniqueAspect,
} from "#backend/elements/ElementAspect.ts";
export { ElementDrivesTextAnnotation } from "#backend/elements/ElementDrivesTextAnnotation.ts";
export { Entity } from "#backend/elements/Entity.ts";
export { ExportGraphicsMeshVisitor } from "#backend/elements/ExportGraphicsMeshVisitor.ts";
export { GeometricElement } from "#backend/elements/GeometricElement.ts";
export { GeometricElement2d, GraphicalElement2d } from "#backend/elements/GeometricElement2d.ts";
export {
  GeometricElement3d,
  GraphicalElement3d,
  PhysicalElement,
  type PhysicalElementProps,
  SectionDrawingLocation,
  type SectionDrawingLocationProps,
  SpatialElement,
  SpatialLocationElement,
} from "#backend/elements/GeometricElement3d.ts";
export { generateGeometrySummaries, ResponseGenerator } from "#backend/elements/GeometrySummary.ts";
export {
  DefinitionPartition,
  DocumentPartition,
  GraphicalPartition3d,
  GroupInformationPartition,
  InformationPartitionElement,
  InformationRecordPartition,
  PhysicalPartition,
  SheetIndexPartition,
  SpatialLocationPartition,
} from "#backend/elements/InformationPartitionElement.ts";
export {
  InformationContentElement,
  InformationReferenceElement,
  LinkElement,
  RepositoryLink,
  type RepositoryLinkProps,
  SynchronizationConfigLink,
  UrlLink,
  type UrlLinkProps,
} from "#backend/elements/InformationReferenceElement.ts";
export { isITextAnnotation } from "#backend/elements/ITextAnnotation.ts";
export { LineStyleDefinition } from "#backend/elements/LineStyleDefinition.ts";
export { GeometricModel, GeometricModel2d, GeometricModel3d } from "#backend/elements/models/GeometricModel.ts";
export {
  DefinitionModel,
  DocumentListModel,
  GroupInformationModel,
  GroupModel,
  InformationModel,
  InformationRecordModel,
  SheetIndexModel,
} from "#backend/elements/models/informationModels.ts";
export {
  Model,
  type OnBulkModelEventsArg,
  type OnElementInModelArg,
  type OnModelIdArg,
} from "#backend/elements/models/Model.ts";
export {
  GenericGraphicalModel3d,
  GraphicalModel3d,
  PhysicalModel,
  SpatialLocationModel,
  SpatialModel,
} from "#backend/elements/models/spatialModels.ts";
export {
  ElementOwnsChannelRootAspect,
  ExternalSourceAttachmentAttachesSource,
  SubjectOwnsPartitionElements,
  SubjectOwnsSubjects,
} from "#backend/elements/navigationValues.ts";
export {
  ElementDrivesElement,
  ElementGroupsMembers,
  ElementRefersToElements,
  Relationship,
} from "#backend/elements/Relationship.ts";
export { RenderMaterialElement } from "#backend/elements/RenderMaterialElement.ts";
export { SheetIndexEntry, type SheetIndexEntryProps, SheetIndexFolder } from "#backend/elements/SheetIndexEntry.ts";
export { Subject, type SubjectProps } from "#backend/elements/Subject.ts";
export {
  TextAnnotation2d,
  type TextAnnotation2dProps,
  TextAnnotation3d,
  type TextAnnotation3dProps,
  TextAnnotationUsesTextStyleByDefault,
} from "#backend/elements/TextAnnotationElement.ts";
export {
  GraphicalType2d,
  SpatialLocationType,
  TypeDefinitionElement,
  type TypeDefinitionElementProps,
} from "#backend/elements/TypeDefinitionElement.ts";
export { toDegrees } from "#backend/elements/toDegrees.ts";
export {
  classifyElementForPruning,
  ElementPruningClassification,
} from "#backend/elements/tree/classifyElementForPruning.ts";
export { deleteElementTree } from "#backend/elements/tree/deleteElementTree.ts";
export { logElement, logModel } from "#backend/elements/tree/logElementTree.ts";
export { sortChildrenBeforeParents } from "#backend/elements/tree/sortChildrenBeforeParents.ts";
export { VarnixElementCloneContext } from "#backend/elements/VarnixElementCloneContext.ts";
export { ViewAttachment, type ViewAttachmentProps } from "#backend/elements/ViewAttachment.ts";
export {
  CategorySelector,
  DrawingViewDefinition,
  ModelSelector,
  OrthographicViewDefinition,
  SheetViewDefinition,
  SpatialViewDefinition,
  ViewDefinition,
  ViewDefinition2d,
  ViewDefinition3d,
} from "#backend/elements/ViewDefinition.ts";
export { DevTools, DevToolsStatsFormatter } from "#backend/host/DevTools.ts";
export { IpcHandler } from "#backend/host/IpcHandler.ts";
export { IpcHost, type IpcHostOpts } from "#backend/host/IpcHost.ts";
export { NativeAppStorage } from "#backend/host/NativeAppStorage.ts";
export { NativeHost } from "#backend/host/NativeHost.ts";
export { rpcHttpSteps } from "#backend/host/rpcHttpSteps.ts";
export { VarnixHost } from "#backend/host/VarnixHost.ts";
export { VarnixJsFs, type VarnixJsFsStats } from "#backend/host/VarnixJsFs.ts";
export {
  type KavelClientAddon,
  KCAuthorizationClient,
  type KCAuthorizationClientProps,
  type KCNativeApi,
} from "#backend/process/KCAuthorizationClient.ts";
export { callRoot } from "#backend/process/rootConnection.ts";
export { createSandbox, type Sandbox } from "#backend/process/Sandbox.ts";
export { EntoDb, EntoDbOpenMode } from "#backend/sqlite/entosql/EntoDb.ts";
export type { EntoSqlStatement } from "#backend/sqlite/entosql/EntoSqlStatement.ts";
export type { EntoSqlSyncReader } from "#backend/sqlite/entosql/EntoSqlSyncReader.ts";
export { EntoSqlTypeHelper } from "#backend/sqlite/entosql/EntoSqlTypeHelper.ts";
export type { EntoWriteStatement } from "#backend/sqlite/entosql/EntoWriteStatement.ts";
export type { CSVImport } from "#backend/sqlite/entosql/importCSV.ts";
export { type CSVColumnMapping, validateCSVMapping } from "#backend/sqlite/entosql/validateCSVMapping.ts";
export { type CreateTableArgs, type OpenSQLiteDbArgs, SQLiteDb } from "#backend/sqlite/SQLiteDb.ts";
export { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
export { type ProgressFunction, ProgressStatus } from "#backend/state/copyFile.ts";
export type { VarnixHostConfiguration } from "#backend/state/hostState.ts";
export { KnownLocations } from "#backend/state/KnownLocations.ts";
export { AzureClientStorage } from "#backend/storage/azure/AzureClientStorage.ts";
export { AzureServerStorage, type AzureServerStorageConfig } from "#backend/storage/azure/AzureServerStorage.ts";
export { AzureServerStorageDependency } from "#backend/storage/azure/AzureServerStorageDependency.ts";
export {
  ClientStorage,
  type DownloadInput,
  inputToStorageType,
  isUrlTransferInput,
  type TransferInput,
  type UploadInput,
} from "#backend/storage/ClientStorage.ts";
export {
  assertInstanceType,
  assertPrimitiveType,
  ConfigError,
  FalsyValueError,
  InvalidTypeError,
} from "#backend/storage/dependencies/checkedValues.ts";
export {
  Dependency,
  type DependencyConfig,
  NamedDependency,
  StrategyDependency,
  type StrategyInstance,
} from "#backend/storage/dependencies/Dependency.ts";
export { DIContainer, MemoryContainer } from "#backend/storage/dependencies/DIContainer.ts";
export {
  type ExpiryOptions,
  getExpiryDate,
  type ObjectDirectory,
  type ObjectReference,
  type TransferConfig,
  type TransferData,
  type TransferType,
} from "#backend/storage/objects.ts";
export {
  type MultipartOptions,
  type ObjectHeaders,
  type ObjectProperties,
  ServerStorage,
  ServerStorageDependency,
} from "#backend/storage/ServerStorage.ts";
export { Types } from "#backend/storage/Types.ts";
export * from "#backend/storage/transfers.ts";
export { BriefcaseDb, type BriefcaseDbArgs, type OpenBriefcaseOptions } from "#backend/sync/BriefcaseDb.ts";
export { BriefcaseManager, type DownloadBriefcaseArgs } from "#backend/sync/BriefcaseManager.ts";
export { CatalogDb, CatalogDbImpl, EditableCatalogDbImpl } from "#backend/sync/CatalogDb.ts";
export { CheckpointManager, type CheckpointProps } from "#backend/sync/CheckpointManager.ts";
export { type ChangeCache, ChangeUnifierCache } from "#backend/sync/changes/ChangeCache.ts";
export { ChangedElementsDb } from "#backend/sync/changes/ChangedElementsDb.ts";
export { ChangeSummaryManager } from "#backend/sync/changes/ChangeSummaryManager.ts";
export {
  type ChangedInstance,
  type ChangeMetaData,
  ChangesetEntoAdaptor,
  PropertyFilter,
} from "#backend/sync/changes/ChangesetEntoAdaptor.ts";
export { ChangesetReader } from "#backend/sync/changes/ChangesetReader.ts";
export { PartialChangeUnifier } from "#backend/sync/changes/PartialChangeUnifier.ts";
export { SqliteChangesetReader } from "#backend/sync/changes/SqliteChangesetReader.ts";
export { cleanupSnapshot } from "#backend/sync/cleanupSnapshot.ts";
export { HttpHub } from "#backend/sync/hub/HttpHub.ts";
export type {
  BriefcaseArg,
  ChangesetRange,
  CloudCheckpointProps,
  HubAccess,
  HubVarnix,
  LockingBriefcase,
  LockStates,
  NewVarnixProps,
  VarnixArg,
} from "#backend/sync/hub/HubAccess.ts";
export type { PullChangesArgs } from "#backend/sync/pullChanges.ts";
export type { PushChangesArgs } from "#backend/sync/pushChanges.ts";
export type { ConflictHandler, RebaseConflict, RebaseHandler } from "#backend/sync/RebaseManager.ts";
export { RpcBriefcaseUtility, SyncMode } from "#backend/sync/RpcBriefcaseUtility.ts";
export { type CreateSnapshotOptions, SnapshotDb } from "#backend/sync/SnapshotDb.ts";
export { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
export { StashManager, type StashProps } from "#backend/sync/StashManager.ts";
export { type ReverseTxnArgs, TxnManager } from "#backend/sync/TxnManager.ts";
export { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
export { CloudSqlite, type ContainerProps } from "#backend/workspace/cloud/CloudSqlite.ts";
export { type CloudDbType, DbAccess } from "#backend/workspace/cloud/DbAccess.ts";
export { PropertyStore } from "#backend/workspace/cloud/PropertyStore.ts";
export { SettingsDictionaryImpl, type SettingsDictionaryProps } from "#backend/workspace/SettingsDictionaryImpl.ts";
export { getDaxelSettingsSources, settingsWorkspaceDbName } from "#backend/workspace/SettingsEditor.ts";
export { SettingsImpl } from "#backend/workspace/SettingsImpl.ts";
export { SettingsPriority } from "#backend/workspace/SettingsPriority.ts";
export { constructSettingsSchemas, SettingsSchemasImpl } from "#backend/workspace/SettingsSchemasImpl.ts";
export {
  isSafeFileExtension,
  type QueryResourcesArgs,
  WorkspaceDbImpl,
  type WorkspaceDbProps,
} from "#backend/workspace/WorkspaceDbImpl.ts";
export {
  type GetWorkspaceDbsArgs,
  throwWorkspaceDbLoadErrors,
  Workspace,
  type WorkspaceDbFilter,
  WorkspaceImpl,
} from "#backend/workspace/WorkspaceImpl.ts";
export { getWorkspaceCloudContainer, makeWorkspaceCloudCache } from "#backend/workspace/workspaceCloud.ts";
export { EntoJsonTypeMap } from "#clients/gateway/EntoJsonTypeMap.ts";
export {
  applyUserConfiguredHttpRequestOptions,
  applyUserConfiguredTimeout,
  getQueryRequestBody,
  type HttpRequestOptions,
  KyteClient,
  type RequestQueryOptions,
} from "#clients/gateway/KyteClient.ts";
export { KyteError, WSStatus } from "#clients/gateway/KyteError.ts";
export { DaxelExtensionService } from "#clients/marketplace/DaxelExtensionService.ts";
export { ExtensionServiceError, isExtensionServiceError } from "#clients/marketplace/ExtensionServiceError.ts";
export type { Send, SendOptions } from "#clients/request/Send.ts";
export * from "#common/api.ts";
export { ChannelControlError } from "#common/errors/ChannelControlError.ts";
export { CloudSqliteError } from "#common/errors/CloudSqliteError.ts";
export { DaxelSettingsError } from "#common/errors/DaxelSettingsError.ts";
export { EditTxnError } from "#common/errors/EditTxnError.ts";
export { ServerBasedLocksError } from "#common/errors/ServerBasedLocksError.ts";
export { SqliteError } from "#common/errors/SqliteError.ts";
export { StashError } from "#common/errors/StashError.ts";
export { ViewStoreError } from "#common/errors/ViewStoreError.ts";
export { WorkspaceError } from "#common/errors/WorkspaceError.ts";
export type { LocalBriefcaseProps } from "#common/host/FrontendToBackendMethods.ts";
export * from "#common/rpc/api.ts";
export { createRpcHttpHandler } from "#common/rpc/http/createRpcHttpHandler.ts";
export * from "#core/api.ts";
export * from "#geometry/api.ts";
export type { CreateModelFileProps } from "#native/createModelFile.ts";
export type { ProjectExtentsOptions } from "#native/qvf/extents.ts";
export type { FilePropertyKey } from "#native/qvf/FileProperties.ts";
export type { InstanceRow } from "#native/qvf/instances/InstanceRow.ts";
export type { DeletedElement, ElementInsertOptions } from "#native/qvf/instances/ModelDatabase.ts";
export type { SqliteColumnValue, SqliteStatement } from "#native/sqlite/SqliteStatement.ts";
export type { TxnProps } from "#native/txn/TxnStore.ts";
export * from "#quantity/api.ts";
