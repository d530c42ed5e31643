// What apps in the page import from "@lumaro/ui": the controls of the host, its screens, panels, toolbars and fields, and
// what is known of models.

export {
  type CategoryProps,
  type ClassInfo,
  ContentFlags,
  DefaultContentDisplayTypes,
  type DescriptorOverrides,
  type FieldDescriptor,
  FieldDescriptorType,
  SortDirection,
} from "#common/presentation/DescriptorProps.ts";
export type { InstanceFilterDefinition, RelatedInstanceProps } from "#common/presentation/InstanceFilterDefinition.ts";
export type { CompositeLabelValue, LabelDefinition } from "#common/presentation/LabelDefinition.ts";
export { PresentationError } from "#common/presentation/PresentationError.ts";
export { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
export type {
  Classes,
  ClassesOfSchema,
  ContentRule,
  ContentSpecification,
  FixedNodeSpecification,
  InstanceNodeSpecification,
  NodeGrouping,
  NodeMembers,
  NodeSpecification,
  NodesRule,
  RelatedPath,
  RelatedProperties,
  RelatedStep,
  Rule,
  Ruleset,
} from "#common/presentation/Ruleset.ts";
export { type RulesetVariable, VariableValueTypes } from "#common/presentation/RulesetVariable.ts";
export { HILITE_RULESET } from "#common/presentation/rulesets/HILITE_RULESET.ts";
export { collectStatisticsForSelectedTiles } from "#features/developer/panels/collectStatisticsForSelectedTiles.ts";
export {
  createButton,
  createCheckBox,
  createColorInput,
  createComboBox,
  createDataList,
  createLabeledNumericInput,
  createNestedMenu,
  createNumericInput,
  createSlider,
} from "#features/developer/panels/controls.ts";
export { createTraceFromTimerResults } from "#features/developer/panels/createTraceFromTimerResults.ts";
export { FpsTracker } from "#features/developer/panels/FpsTracker.ts";
export { MemoryPanel } from "#features/developer/panels/MemoryPanel.ts";
export { CategoriesTree, type CategoriesTreeProps } from "#features/panels/categories/CategoriesTree.tsx";
export { CategoriesTreeComponent, defineCategoriesTree } from "#features/panels/categories/CategoriesTreeComponent.tsx";
export type { CategoriesTreeHierarchyConfig } from "#features/panels/categories/CategoriesTreeIdsCache.ts";
export { ViewDisplayUiItemsProvider } from "#features/panels/display/ViewDisplayUiItemsProvider.tsx";
export { ViewDisplayWidget, type ViewDisplayWidgetProps } from "#features/panels/display/ViewDisplayWidget.tsx";
export { createPredicateBasedHierarchyDefinition } from "#features/panels/hierarchy/definition/createPredicateBasedHierarchyDefinition.ts";
export type { GroupingSelectorProps } from "#features/panels/hierarchy/definition/groupingSelectors.ts";
export {
  type DefineHierarchyLevelProps,
  type GenericHierarchyNodeDefinition,
  type HierarchyDefinition,
  type HierarchyLevelDefinition,
  HierarchyNodesDefinition,
  type InstanceNodesQueryDefinition,
} from "#features/panels/hierarchy/definition/HierarchyDefinition.ts";
export {
  createNodesQueryClauseFactory,
  type NodeSelectClauseProps,
  type NodesQueryClauseFactory,
} from "#features/panels/hierarchy/definition/NodesQueryClauseFactory.ts";
export {
  type FilterTargetAutoExpand,
  HierarchyFilteringPath,
  HierarchyFilteringPathOptions,
  type HierarchyNodeFiltering,
  type HierarchyNodeIdentifiersPath,
} from "#features/panels/hierarchy/filtering/HierarchyFilteringPath.ts";
export {
  HierarchyNode,
  type ProcessedHierarchyNode,
  type ProcessedNode,
} from "#features/panels/hierarchy/HierarchyNode.ts";
export {
  compareHierarchyNodeKeys,
  HierarchyNodeKey,
  type InstancesNodeKey,
  type VarnixInstanceKey,
} from "#features/panels/hierarchy/HierarchyNodeKey.ts";
export type {
  GetHierarchyNodesProps,
  HierarchyChangedEventArgs,
  HierarchyFilter,
  HierarchyProvider,
} from "#features/panels/hierarchy/HierarchyProvider.ts";
export { createVarnixHierarchyProvider } from "#features/panels/hierarchy/provider/VarnixHierarchyProviderImpl.ts";
export { RowsLimitExceededError } from "#features/panels/hierarchy/reading/RowsLimitExceededError.ts";
export { createVarnixAccess, type VarnixAccess } from "#features/panels/hierarchy/VarnixAccess.ts";
export { ModelsTree, type ModelsTreeProps } from "#features/panels/models/ModelsTree.tsx";
export {
  defineModelsTree,
  ModelsTreeComponent,
  type ModelsTreeComponentProps,
} from "#features/panels/models/ModelsTreeComponent.tsx";
export type { ModelsTreeHierarchyConfig } from "#features/panels/models/ModelsTreeHierarchyConfig.ts";
export type { CreateInstanceKeyPaths } from "#features/panels/models/useModelsTree.ts";
export { type CreatePropertyGridProps, createPropertyGrid } from "#features/panels/properties/createPropertyGrid.tsx";
export {
  PropertyGridComponent,
  type PropertyGridComponentProps,
} from "#features/panels/properties/PropertyGridComponent.tsx";
export type { PreferencesStorage } from "#features/panels/properties/useEmptyValuesSetting.ts";
export { SelectionTable, type SelectionTableProps } from "#features/panels/table/SelectionTable.tsx";
export { FilterLimitExceededError, findInstancesByLabel } from "#features/panels/tree/findInstancesByLabel.ts";
export type { TreeHeaderButton } from "#features/panels/tree/TreeHeader.tsx";
export { createTreeWidget } from "#features/panels/tree/widget/createTreeWidget.tsx";
export type { SelectableTreeContentProps } from "#features/panels/tree/widget/SelectableTreeContent.tsx";
export type { TreeDefinition, TreeRenderProps } from "#features/panels/tree/widget/TreeDefinition.ts";
export {
  enableCategoryDisplay,
  invertAllCategories,
  loadCategoriesFromViewport,
} from "#features/panels/visibility/displayCategories.ts";
export {
  areAllModelsVisible,
  hideAllModels,
  invertAllModels,
  showAllModels,
  toggleModels,
} from "#features/panels/visibility/displayModels.ts";
export { HierarchyTree, type HierarchyTreeProps } from "#features/panels/visibility/HierarchyTree.tsx";
export type { VisibilityHandler } from "#features/panels/visibility/VisibilityHandler.ts";
export type { VisibilityStatus } from "#features/panels/visibility/VisibilityStatus.ts";
export {
  ConcatenatedValue,
  ConcatenatedValuePart,
  formatConcatenatedValue,
  type ValueFormatter,
} from "#features/presentation/access/ConcatenatedValue.ts";
export { createDefaultValueFormatter } from "#features/presentation/access/createDefaultValueFormatter.ts";
export { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
export {
  createCachingEntoClassHierarchyInspector,
  type EntoClassHierarchyInspector,
} from "#features/presentation/access/EntoClassHierarchyInspector.ts";
export { createEntoSchemaProvider, type EntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
export {
  createEntoSqlQueryExecutor,
  type EntoSqlQueryExecutor,
} from "#features/presentation/access/EntoSqlQueryExecutor.ts";
export {
  type CreateInstanceLabelSelectClauseProps,
  createDefaultInstanceLabelSelectClauseFactory,
  createFundoInstanceLabelSelectClauseFactory,
} from "#features/presentation/access/InstanceLabelSelectClauseFactory.ts";
export {
  PrimitiveValue,
  type TypedPrimitiveValue,
  TypedValueSelectClauseProps,
} from "#features/presentation/access/PrimitiveValue.ts";
export { registerTxnListeners } from "#features/presentation/access/registerTxnListeners.ts";
export {
  createConcatenatedValueJsonSelector,
  createConcatenatedValueStringSelector,
  createNullableSelector,
  createRawPrimitiveValueSelector,
  createRawPropertyValueSelector,
} from "#features/presentation/access/valueSelectors.ts";
export type { CategoryDescription } from "#features/presentation/content/CategoryDescription.ts";
export { Content } from "#features/presentation/content/Content.ts";
export type {
  ArrayValueProps,
  CompositeValueProps,
  ContentVisitor,
  MergedValueProps,
  PrimitiveValueProps,
} from "#features/presentation/content/ContentVisitor.ts";
export { createContentTraverser } from "#features/presentation/content/createContentTraverser.ts";
export { Descriptor } from "#features/presentation/content/Descriptor.ts";
export {
  type DefaultFormat,
  type FormatsMap,
  getFormatPropsFromDefaultFormats,
  getUnitSystemKey,
} from "#features/presentation/content/defaultFormats.ts";
export { createFieldHierarchies, type FieldHierarchy } from "#features/presentation/content/fieldHierarchies.ts";
export { Field, NestedContentField, PropertiesField } from "#features/presentation/content/fields.ts";
export {
  getPropertyValue,
  hexToDec,
  isPrimitivePropertyValue,
  type PrimitivePropertyValue,
} from "#features/presentation/content/getPropertyValue.ts";
export {
  NavigationPropertyEditorContext,
  NavigationPropertyTargetEditor,
  useNavigationPropertyEditorContextProviderProps,
} from "#features/presentation/editors/NavigationPropertyTargetEditor.tsx";
export { SchemaMetadataContextProvider } from "#features/presentation/editors/SchemaMetadataContext.tsx";
export { ConnectivityInformationProvider } from "#features/presentation/favorites/ConnectivityInformationProvider.ts";
export {
  createFavoritePropertiesStorage,
  DefaultFavoritePropertiesStorageTypes,
} from "#features/presentation/favorites/createFavoritePropertiesStorage.ts";
export {
  FavoritePropertiesManager,
  FavoritePropertiesScope,
} from "#features/presentation/favorites/FavoritePropertiesManager.ts";
export type {
  FavoritePropertiesOrderInfo,
  IFavoritePropertiesStorage,
} from "#features/presentation/favorites/FavoritePropertiesStorage.ts";
export { OfflineCachingFavoritePropertiesStorage } from "#features/presentation/favorites/OfflineCachingFavoritePropertiesStorage.ts";
export {
  PresentationInstanceFilterBuilder,
  type PresentationInstanceFilterBuilderHandle,
  type PresentationInstanceFilterBuilderProps,
} from "#features/presentation/filter/builder/PresentationInstanceFilterBuilder.tsx";
export {
  type PresentationInstanceFilteringProps,
  usePresentationInstanceFilteringProps,
} from "#features/presentation/filter/builder/usePresentationInstanceFilteringProps.tsx";
export {
  fromComponentsPropertyFilter,
  toComponentsPropertyFilter,
} from "#features/presentation/filter/convert/componentsFilters.ts";
export { createInstanceFilterDefinition } from "#features/presentation/filter/definition/createInstanceFilterDefinition.ts";
export type { PresentationInstanceFilterPropertiesSource } from "#features/presentation/filter/dialog/FilterDialogContent.tsx";
export {
  PresentationInstanceFilterDialog,
  type PresentationInstanceFilterDialogProps,
} from "#features/presentation/filter/dialog/PresentationInstanceFilterDialog.tsx";
export {
  GenericInstanceFilter,
  type GenericInstanceFilterRelatedInstance,
  type GenericInstanceFilterRule,
  type GenericInstanceFilterRuleGroup,
  type GenericInstanceFilterRuleValue,
} from "#features/presentation/filter/GenericInstanceFilter.ts";
export {
  PresentationInstanceFilter,
  type PresentationInstanceFilterCondition,
  type PresentationInstanceFilterConditionGroup,
  type PresentationInstanceFilterInfo,
} from "#features/presentation/filter/PresentationInstanceFilter.ts";
export { createSchemaClasses } from "#features/presentation/filter/properties/narrowing.ts";
export { type InstanceKey, Key, NodeKey } from "#features/presentation/keys/Key.ts";
export { type KeyPredicate, KeySet } from "#features/presentation/keys/KeySet.ts";
export { Presentation } from "#features/presentation/Presentation.ts";
export {
  type CacheInvalidationProps,
  ContentDataProvider,
  type ContentDataProviderProps,
} from "#features/presentation/properties/ContentDataProvider.ts";
export {
  DEFAULT_PROPERTY_GRID_RULESET,
  PresentationPropertyDataProvider,
  type PresentationPropertyDataProviderProps,
} from "#features/presentation/properties/PresentationPropertyDataProvider.ts";
export {
  type UsePropertyDataProviderWithUnifiedSelectionProps,
  usePropertyDataProviderWithUnifiedSelection,
} from "#features/presentation/properties/usePropertyDataProviderWithUnifiedSelection.ts";
export { consoleDiagnosticsHandler } from "#features/presentation/requests/consoleDiagnosticsHandler.ts";
export {
  type HierarchyRequestOptions,
  PresentationManager,
  type PresentationManagerProps,
} from "#features/presentation/requests/PresentationManager.ts";
export {
  RpcRequestsHandler,
  type RpcRequestsHandlerProps,
} from "#features/presentation/requests/RpcRequestsHandler.ts";
export { IpcRequestsHandler } from "#features/presentation/requests/RulesetVariablesManager.ts";
export { computeSelection } from "#features/presentation/selection/computeSelection.ts";
export { type HiliteSetProvider, HiliteSetProviderImpl } from "#features/presentation/selection/HiliteSetProvider.ts";
export { getKeysForSelection } from "#features/presentation/selection/nodeSelectables.ts";
export { type CustomSelectable, Selectable, Selectables } from "#features/presentation/selection/Selectables.ts";
export { SelectionHandler, type SelectionHandlerProps } from "#features/presentation/selection/SelectionHandler.ts";
export {
  type SelectionChangeEvent,
  type SelectionChangeEventArgs,
  SelectionChangeType,
  SelectionManager,
} from "#features/presentation/selection/SelectionManager.ts";
export {
  createStorage,
  type SelectionChange,
  type SelectionStorage,
  type StorageSelectionChangeEventArgs,
} from "#features/presentation/selection/SelectionStorage.ts";
export {
  UnifiedSelectionContextProvider,
  UnifiedSelectionStorageContext,
  useOptionalUnifiedSelectionContext,
  useUnifiedSelectionContext,
} from "#features/presentation/selection/UnifiedSelectionContext.tsx";
export { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
export {
  ViewportSelectionHandler,
  ViewportSelectionHandlerContext,
  viewWithUnifiedSelection,
} from "#features/presentation/selection/viewWithUnifiedSelection.tsx";
export type { TableCellDefinition, TableRowDefinition } from "#features/presentation/table/RowsBuilder.ts";
export { TableCellRenderer } from "#features/presentation/table/TableCellRenderer.tsx";
export type { TableColumnDefinition } from "#features/presentation/table/useColumns.ts";
export { usePresentationTable } from "#features/presentation/table/usePresentationTable.ts";
export { type SelectionKeys, useUnifiedSelectionKeys } from "#features/presentation/table/useUnifiedSelectionKeys.ts";
export { createTreeNodeItem, customizeTreeNodeItem } from "#features/presentation/tree/createTreeNodeItem.ts";
export {
  PresentationTreeNodeRenderer,
  type PresentationTreeNodeRendererProps,
} from "#features/presentation/tree/filter/PresentationTreeNodeRenderer.tsx";
export {
  PresentationTree,
  type PresentationTreeProps,
  PresentationTreeRenderer,
  type PresentationTreeRendererProps,
} from "#features/presentation/tree/PresentationTree.tsx";
export {
  PresentationTreeDataProvider,
  type PresentationTreeDataProviderProps,
  type PresentationTreeDataSource,
} from "#features/presentation/tree/PresentationTreeDataProvider.ts";
export {
  createInfoNode,
  type FilterablePresentationTreeNodeItem,
  type HierarchyLevelFiltering,
  InfoTreeNodeItemType,
  isFilterablePresentationTreeNodeItem,
  isPresentationTreeNodeItem,
  type PresentationTreeNodeItem,
} from "#features/presentation/tree/PresentationTreeNodeItem.ts";
export { useTreeLoaderReload } from "#features/presentation/tree/reload/useTreeReload.ts";
export {
  useControlledPresentationTreeFiltering,
  usePresentationTreeFiltering,
} from "#features/presentation/tree/search/useFilteredNodeLoader.ts";
export {
  type EventHandlerFactory,
  type PresentationTreeState,
  type UsePresentationTreeStateProps,
  usePresentationTreeState,
} from "#features/presentation/tree/usePresentationTreeState.ts";
export { Backstage, type BackstageProps } from "#ui/bars/backstage/Backstage.tsx";
export { BackstageAppButton, type BackstageAppButtonProps } from "#ui/bars/backstage/BackstageAppButton.tsx";
export { BackstageManager } from "#ui/bars/backstage/BackstageManager.ts";
export { combineItems } from "#ui/bars/backstage/backstageItems.ts";
export { ActivityMessageContent, useActivityMessage } from "#ui/bars/messages/ActivityMessageContent.tsx";
export { AppNotificationManager } from "#ui/bars/messages/AppNotificationManager.ts";
export { FieldIcon, getIconSpecFromDetails, MessageIcon } from "#ui/bars/messages/MessageIcon.tsx";
export { MessageManager } from "#ui/bars/messages/MessageManager.ts";
export { PointerMessage } from "#ui/bars/messages/PointerMessage.tsx";
export { StatusMessageManager } from "#ui/bars/messages/StatusMessageManager.ts";
export { getIconType, getSeverity } from "#ui/bars/messages/severities.ts";
export { getDisplayableInstructions } from "#ui/bars/statusBar/fields/displayableInstructions.ts";
export {
  SelectionCountField,
  type SelectionCountFieldProps,
  SelectionInfoField,
  SelectionScopeField,
  type SelectionScopeFieldProps,
  useSelectionSetSize,
} from "#ui/bars/statusBar/fields/SelectionFields.tsx";
export { ToolAssistanceField } from "#ui/bars/statusBar/fields/ToolAssistanceField.tsx";
export { CursorPrompt, type CursorPromptProps } from "#ui/bars/statusBar/fields/useCursorPrompt.tsx";
export { StatusBarComposer, type StatusBarComposerProps } from "#ui/bars/statusBar/StatusBarComposer.tsx";
export {
  StatusBarDialog,
  type StatusBarDialogProps,
  StatusBarField,
  type StatusBarFieldProps,
  StatusBarIndicator,
  type StatusBarIndicatorProps,
  StatusBarLabelIndicator,
  type StatusBarLabelIndicatorProps,
  StatusBarLabelSide,
  StatusBarPopover,
} from "#ui/bars/statusBar/StatusBarField.tsx";
export { getCombinedSectionItemPriority, sortItems } from "#ui/bars/statusBar/statusBarItems.ts";
export { StatusBarWidgetComposerControl, WidgetPanelsStatusBar } from "#ui/bars/statusBar/WidgetPanelsStatusBar.tsx";
export { getFirstAvailableChildActionItem, tryFindActiveAction } from "#ui/bars/toolbar/activeAction.ts";
export { updateActiveItems } from "#ui/bars/toolbar/combineItems.ts";
export { DefaultNavigationAid } from "#ui/bars/toolbar/DefaultNavigationAid.tsx";
export { Direction, OrthogonalDirection, ToolbarPanelAlignment } from "#ui/bars/toolbar/Direction.ts";
export { Item, type ItemProps } from "#ui/bars/toolbar/Item.tsx";
export { createNavigationAidControl, NavigationAidHost } from "#ui/bars/toolbar/NavigationAidHost.tsx";
export { NavigationWidget } from "#ui/bars/toolbar/NavigationWidget.tsx";
export { OverflowButton } from "#ui/bars/toolbar/OverflowButton.tsx";
export { Toolbar, type ToolbarProps } from "#ui/bars/toolbar/Toolbar.tsx";
export {
  ContentToolWidgetComposer,
  type ContentToolWidgetComposerProps,
  NavigationWidgetComposer,
  type NavigationWidgetComposerProps,
  ToolWidgetComposer,
  type ToolWidgetComposerProps,
  ViewToolWidgetComposer,
  type ViewToolWidgetComposerProps,
} from "#ui/bars/toolbar/ToolbarAreas.tsx";
export { ToolbarComposer, type ToolbarComposerProps } from "#ui/bars/toolbar/ToolbarComposer.tsx";
export { ItemRenderer } from "#ui/bars/toolbar/ToolbarItems.tsx";
export {
  ToolbarPopup,
  type ToolbarPopupProps,
  toToolbarPopupRelativePosition,
} from "#ui/bars/toolbar/ToolbarPopup.tsx";
export { useToolbarOpacity, useWidgetOpacity } from "#ui/bars/toolbar/useDocumentOpacity.ts";
export { useProximityOpacity } from "#ui/bars/toolbar/useProximityOpacity.ts";
export { useProximityOpacitySetting, useSnapWidgetOpacitySetting } from "#ui/bars/toolbar/useUiVisibility.ts";
export { WidgetPanelsToolbars } from "#ui/bars/toolbar/WidgetPanelsToolbars.tsx";
export { BumpToolSetting } from "#ui/bars/toolSettings/BumpToolSettingTool.ts";
export { ToolSettingsUiDataProvider } from "#ui/bars/toolSettings/DefaultToolSettingsProvider.tsx";
export { getOverflown } from "#ui/bars/toolSettings/getOverflown.ts";
export { EmptyToolSettingsLabel, ToolSettingsWidgetContent } from "#ui/bars/toolSettings/ToolSettingsWidgetContent.tsx";
export {
  useHorizontalToolSettingEntries,
  useToolSettingsNode,
  useVisibleToolSettings,
} from "#ui/bars/toolSettings/useActiveToolSettings.ts";
export { CoreTools } from "#ui/bars/tools/CoreTools.tsx";
export { FrameworkToolAdmin } from "#ui/bars/tools/FrameworkToolAdmin.ts";
export {
  ActionButtonItemDef,
  type ActionItemProps,
  CommandItemDef,
  CustomItemDef,
  type CustomItemProps,
  GroupItemDef,
  type GroupItemProps,
  ToolItemDef,
} from "#ui/bars/tools/ItemDef.ts";
export {
  StandardContentToolsUiItemsProvider,
  StandardNavigationToolsUiItemsProvider,
} from "#ui/bars/tools/StandardToolsProviders.ts";
export { getTrivecSnapMode } from "#ui/bars/tools/snapModes.ts";
export { defineToolIcons } from "#ui/bars/tools/toolIcons.tsx";
export { constructToolbarItemArray } from "#ui/bars/tools/toToolbarItems.ts";
export { isCameraOn } from "#ui/bars/tools/viewConditions.ts";
export { CursorPopup, type CursorPopupProps } from "#ui/dialogs/cursor/CursorPopup.tsx";
export {
  type CursorPopupInfo,
  CursorPopupManager,
  type CursorPopupOptions,
  fadeOutTime,
} from "#ui/dialogs/cursor/CursorPopupManager.ts";
export { adjustOffset, getDimension, getPopupRect, mapToPlacement } from "#ui/dialogs/cursor/popupPlaces.ts";
export { DialogButton } from "#ui/dialogs/DialogButton.tsx";
export type { DialogInfo } from "#ui/dialogs/DialogManager.ts";
export {
  ContentDialogRenderer,
  DialogRendererBase,
  ModalDialogRenderer,
  ModelessDialogRenderer,
} from "#ui/dialogs/DialogRenderer.tsx";
export { ElementTooltip, ElementTooltipComponent } from "#ui/dialogs/ElementTooltip.tsx";
export { DialogGridContainer, type DialogGridContainerProps } from "#ui/dialogs/form/DialogGridContainer.tsx";
export { EditorLabel, LockEditor } from "#ui/dialogs/form/DialogItemEditor.tsx";
export { UiDataProvidedDialog, type UiDataProvidedDialogProps } from "#ui/dialogs/form/UiDataProvidedDialog.tsx";
export { ContentDialog, ModelessDialog, type ModelessDialogProps } from "#ui/dialogs/ModelessDialog.tsx";
export { getPopupPosition, offsetAndContainInContainer } from "#ui/dialogs/placeInContainer.ts";
export { StandardMessageBox, type StandardMessageBoxProps } from "#ui/dialogs/StandardMessageBox.tsx";
export { ConfigurableUiContent } from "#ui/framework/ConfigurableUiContent.tsx";
export {
  HideIsolateEmphasizeAction,
  HideIsolateEmphasizeActionHandler,
} from "#ui/framework/emphasize/HideIsolateEmphasizeActionHandler.ts";
export { HideIsolateEmphasizeManager } from "#ui/framework/emphasize/HideIsolateEmphasizeManager.ts";
export { ModelOverrideProvider, SubCategoryOverrideProvider } from "#ui/framework/emphasize/overrideProviders.ts";
export { FrontstageUtilities } from "#ui/framework/frontstage/FrontstageUtilities.tsx";
export {
  ModalFrontstage,
  ModalFrontstageButton,
  type ModalFrontstageButtonProps,
  type ModalFrontstageProps,
} from "#ui/framework/frontstage/ModalFrontstage.tsx";
export {
  ModalFrontstageComposer,
  useActiveModalFrontstage,
} from "#ui/framework/frontstage/ModalFrontstageComposer.tsx";
export { NestedFrontstage } from "#ui/framework/frontstage/NestedFrontstage.tsx";
export {
  NestedFrontstageAppButton,
  type NestedFrontstageAppButtonProps,
} from "#ui/framework/frontstage/NestedFrontstageAppButton.tsx";
export {
  type VarnixProps,
  varnixAndViewMapStateToProps,
  varnixMapStateToProps,
} from "#ui/framework/mapStateToProps.ts";
export { SettingsItem, type SettingsItemProps } from "#ui/framework/settings/SettingsItem.tsx";
export { SettingsModalFrontstage } from "#ui/framework/settings/SettingsModalFrontstage.tsx";
export {
  getQuantityFormatsSettingsManagerEntry,
  getUiSettingsManagerEntry,
} from "#ui/framework/settings/settingsEntries.tsx";
export { ThemeManager, type ThemeManagerProps } from "#ui/framework/ThemeManager.tsx";
export { type ShowComponentOptions, UiFramework, type UiFrameworkOptions } from "#ui/framework/UiFramework.ts";
export type { UserSettingsProvider } from "#ui/framework/UserSettingsProvider.ts";
export {
  ListPicker,
  ListPickerItem,
  type ListPickerItemProps,
  ListPickerPopupItem,
  type ListPickerPopupItemProps,
  type ListPickerProps,
} from "#ui/framework/viewSelector/ListPicker.tsx";
export { ViewSelector, type ViewSelectorProps } from "#ui/framework/viewSelector/ViewSelector.tsx";
export {
  DefaultViewOverlay,
  type DefaultViewOverlayProps,
  type ViewOverlayFeatureOptions,
} from "#ui/framework/views/DefaultViewOverlay.tsx";
export {
  CubeNavigationAidControl,
  DrawingNavigationAidControl,
  type NavigationAidOptions,
  SheetNavigationAidControl,
  StandardRotationNavigationAidControl,
} from "#ui/framework/views/navigationAidControls.tsx";
export {
  useAnalysisAnimationDataProvider,
  useScheduleAnimationDataProvider,
  useSolarDataProvider,
  useSupportsAnalysisAnimation,
  useSupportsScheduleScript,
  useSupportsShadowDisplay,
} from "#ui/framework/views/timelineProviders.ts";
export { VarnixConnectedViewport } from "#ui/framework/views/VarnixConnectedViewport.tsx";
export { ViewOverlayHost, type ViewOverlayHostProps } from "#ui/framework/views/ViewOverlayHost.tsx";
export {
  FloatingViewportContentControl,
  FloatingViewportContentWrapper,
  VarnixViewportControl,
  type VarnixViewportControlOptions,
  ViewportContentControl,
} from "#ui/framework/views/ViewportContentControl.tsx";
export type { Conditional } from "#ui/kit/foundation/Conditional.ts";
export { cloneElementWithRef } from "#ui/kit/foundation/cloneElementWithRef.ts";
export { getOwnerDocument, getWindow, isDocument } from "#ui/kit/foundation/documents.ts";
export { useContainerWidth, useIntersection } from "#ui/kit/foundation/elementHooks.ts";
export { getFocusableElements } from "#ui/kit/foundation/getFocusableElements.ts";
export { Instance, useInstance, useSynchronizeInstance } from "#ui/kit/foundation/Instance.ts";
export { LocalizationContext, useLocalization } from "#ui/kit/foundation/LocalizationContext.ts";
export {
  useConditionalCleanup,
  useDelayed,
  useDisposable,
  useInterval,
  useIsClient,
  useLatestRef,
  useUnreactiveCallback,
} from "#ui/kit/foundation/lifecycleHooks.ts";
export { matchesWords, type TextRange } from "#ui/kit/foundation/matchesWords.ts";
export {
  PackageTexts,
  type TextGroups,
  type TextKey,
  type Translate,
  usePackageTexts,
} from "#ui/kit/foundation/PackageTexts.ts";
export {
  calculateProximityScale,
  PROXIMITY_THRESHOLD_DEFAULT,
  useProximityToMouse,
  useTargeted,
  useWidgetOpacityContext,
  type WidgetElementSet,
  WidgetOpacityContext,
  type WidgetOpacityContextProps,
} from "#ui/kit/foundation/proximity.ts";
export { Corner, Point, Rectangle, type RectangleProps, type SizeProps } from "#ui/kit/foundation/Rectangle.ts";
export {
  ResizableContainerObserver,
  type ResizableContainerObserverProps,
} from "#ui/kit/foundation/ResizableContainerObserver.tsx";
export { ScrollPositionMaintainer } from "#ui/kit/foundation/ScrollPositionMaintainer.ts";
export {
  type ProcessSettingsContainerCloseEventArgs,
  type ProcessSettingsTabActivationEventArgs,
  SettingsManager,
  type SettingsTabEntry,
  type SettingsTabsProvider,
  useSaveBeforeActivatingNewSettingsTab,
  useSaveBeforeClosingSettingsContainer,
} from "#ui/kit/foundation/SettingsManager.ts";
export { Timer } from "#ui/kit/foundation/Timer.ts";
export type { KitTextKey } from "#ui/kit/foundation/UiCore.ts";
export { UiCore } from "#ui/kit/foundation/UiCore.ts";
export { UiError } from "#ui/kit/foundation/UiError.ts";
export { UiPackage } from "#ui/kit/foundation/UiPackage.ts";
export {
  LocalStateStorage,
  type UiStateStorage,
  type UiStateStorageResult,
  UiStateStorageStatus,
} from "#ui/kit/foundation/UiStateStorage.ts";
export { useControlledState } from "#ui/kit/foundation/useControlledState.ts";
export { useEventHandlers } from "#ui/kit/foundation/useEventHandlers.ts";
export { useLayoutResizeObserver } from "#ui/kit/foundation/useLayoutResizeObserver.ts";
export { useMediaQuery } from "#ui/kit/foundation/useMediaQuery.ts";
export { type PackageTranslation, usePackageTranslation } from "#ui/kit/foundation/usePackageTranslation.ts";
export { useRefs } from "#ui/kit/foundation/useRefs.ts";
export { useResizeObserver } from "#ui/kit/foundation/useResizeObserver.ts";
export { type RovingFocusOptions, useRovingFocus } from "#ui/kit/foundation/useRovingFocus.ts";
export { useSafeContext } from "#ui/kit/foundation/useSafeContext.ts";
export { useVirtualScroll } from "#ui/kit/foundation/useVirtualScroll.ts";
export { useWarnOnInteractiveDescendants } from "#ui/kit/foundation/useWarnOnInteractiveDescendants.ts";
export { warnOnce } from "#ui/kit/foundation/warnOnce.ts";
export {
  type WithIsPressedProps,
  type WithTimeoutProps,
  withIsPressed,
  withTimeout,
} from "#ui/kit/foundation/wrappers.tsx";
export { Alert, type AlertProps, NonIdealState, type NonIdealStateProps } from "#ui/kit/frame/Alert.tsx";
export { AutoclearingHiddenLiveRegion } from "#ui/kit/frame/AutoclearingHiddenLiveRegion.tsx";
export {
  Banner,
  BannerIcon,
  type BannerIconProps,
  type BannerProps,
  BannerProvider,
  type BannerProviderProps,
  BannerRoot,
} from "#ui/kit/frame/Banner.tsx";
export {
  Breadcrumbs,
  BreadcrumbsItem,
  type BreadcrumbsItemProps,
  type BreadcrumbsProps,
  HeaderBreadcrumbs,
  type HeaderBreadcrumbsProps,
  HeaderDropdownButton,
  type HeaderDropdownButtonProps,
} from "#ui/kit/frame/Breadcrumbs.tsx";
export {
  Carousel,
  CarouselNavigation,
  type CarouselNavigationProps,
  type CarouselProps,
  CarouselSlide,
  type CarouselSlideProps,
  CarouselSlider,
} from "#ui/kit/frame/Carousel.tsx";
export {
  ElementSeparator,
  type ElementSeparatorPointerProps,
  type ElementSeparatorProps,
  getStyle,
  Orientation,
} from "#ui/kit/frame/ElementSeparator.tsx";
export {
  ExpandableBlock,
  type ExpandableBlockTriggerProps,
  type ExpandableBlockWrapperProps,
} from "#ui/kit/frame/ExpandableBlock.tsx";
export { FailureGuard, type FailureGuardProps } from "#ui/kit/frame/FailureGuard.tsx";
export { FilteredText, type FilteredTextProps, type TextMatch } from "#ui/kit/frame/FilteredText.tsx";
export { Divider, Flex, type FlexProps } from "#ui/kit/frame/Flex.tsx";
export { List, ListItem, type ListItemProps, type ListProps } from "#ui/kit/frame/List.tsx";
export {
  MiddleTextTruncation,
  MiddleTextTruncationContent,
  type MiddleTextTruncationProps,
} from "#ui/kit/frame/MiddleTextTruncation.tsx";
export {
  NavigationRail,
  NavigationRailItem,
  type NavigationRailItemProps,
  NavigationRailProvider,
  type NavigationRailProviderProps,
  NavigationRailToggleButton,
  type NavigationRailToggleButtonProps,
} from "#ui/kit/frame/NavigationRail.tsx";
export {
  OverflowContainer,
  type OverflowContainerProps,
  overflowGuessReducerInitialState,
} from "#ui/kit/frame/OverflowContainer.tsx";
export {
  Grid,
  GridItem,
  type GridItemProps,
  type PageContentProps,
  PageLayout,
  type ToolsAreaProps,
} from "#ui/kit/frame/PageLayout.tsx";
export {
  type PanelProps,
  Panels,
  PanelsInstanceProvider,
  type PanelsWrapperProps,
  type PanelTriggerProps,
} from "#ui/kit/frame/Panels.tsx";
export { SettingsContainer, type SettingsContainerProps } from "#ui/kit/frame/SettingsContainer.tsx";
export { getSurfaceElevationValue, Surface, type SurfaceProps } from "#ui/kit/frame/Surface.tsx";
export {
  Tab,
  TabDescription,
  TabIcon,
  TabLabel,
  TabList,
  type TabProps,
  Tabs,
  TabsActions,
  TabsPanel,
  type TabsPanelProps,
  type TabsType,
  TabsWrapper,
  type TabsWrapperProps,
} from "#ui/kit/frame/Tabs.tsx";
export {
  Anchor,
  type AnchorProps,
  Text,
  type TextProps,
  UnderlinedButton,
  type UnderlinedButtonProps,
  VisuallyHidden,
} from "#ui/kit/frame/Text.tsx";
export { TextBadge, type TextBadgeProps } from "#ui/kit/frame/TextBadge.tsx";
export {
  TreeItemContext,
  type TreeItemContextValue,
  TreeItemDecoration,
  useRenderActions,
} from "#ui/kit/frame/TreeItem.tsx";
export {
  ExpansionToggle,
  type ExpansionToggleProps,
  TreeNodePlaceholder,
  type TreeNodePlaceholderProps,
} from "#ui/kit/frame/TreeNodeParts.tsx";
export {
  WorkflowDiagram,
  WorkflowDiagramStep,
  type WorkflowDiagramStepProps,
} from "#ui/kit/frame/WorkflowDiagramStep.tsx";
export { FrameSamples } from "#ui/kit/gallery/FrameSamples.tsx";
export { Gallery } from "#ui/kit/gallery/Gallery.tsx";
export { InputSamples } from "#ui/kit/gallery/InputSamples.tsx";
export { LibrarySamples } from "#ui/kit/gallery/LibrarySamples.tsx";
export { OverlaySamples } from "#ui/kit/gallery/OverlaySamples.tsx";
export { Sample, type SampleProps } from "#ui/kit/gallery/Sample.tsx";
export {
  Badge,
  type BadgeKind,
  BadgeType,
  DeprecatedBadge,
  NewBadge,
  TechnicalPreviewBadge,
} from "#ui/kit/icons/Badge.tsx";
export { createIconFromPath, type IconComponent, type IconProps } from "#ui/kit/icons/createIcon.tsx";
export { Svg401 } from "#ui/kit/icons/errors/401.tsx";
export { Svg404 } from "#ui/kit/icons/errors/404.tsx";
export { Svg500 } from "#ui/kit/icons/errors/500.tsx";
export { Svg502 } from "#ui/kit/icons/errors/502.tsx";
export { Svg503 } from "#ui/kit/icons/errors/503.tsx";
export { StatusNumber } from "#ui/kit/icons/errors/createErrorPicture.tsx";
export { SvgError } from "#ui/kit/icons/errors/Error.tsx";
export { loadErrorPicture } from "#ui/kit/icons/errors/loadErrorPicture.ts";
export { SvgRedirect } from "#ui/kit/icons/errors/Redirect.tsx";
export { SvgTimedOut } from "#ui/kit/icons/errors/TimedOut.tsx";
export { Icon, type IconFill, type IconHolderProps } from "#ui/kit/icons/Icon.tsx";
export { getIconSpecValue, type IconSpec, IconSpecUtilities } from "#ui/kit/icons/IconSpec.ts";
export {
  fetchSvg,
  IconWebComponent,
  parseSvgFromDataUri,
  reuseOrCreatePromise,
  sanitizeSvg,
} from "#ui/kit/icons/IconWebComponent.ts";
export {
  SvgAdd,
  SvgAngle,
  SvgArrowLeft,
  SvgBackCircular,
  SvgCalendar,
  SvgCamera,
  SvgCameraAnimation,
  SvgCameraAnimationDisabled,
  SvgCaretDown,
  SvgCaretDownSmall,
  SvgCaretLeft,
  SvgCaretRightSmall,
  SvgCaretUp,
  SvgCaretUpSmall,
  SvgCheckmark,
  SvgCheckmarkSmall,
  SvgChevronDown,
  SvgChevronLeft,
  SvgChevronRight,
  SvgChevronRightSmall,
  SvgChevronUp,
  SvgClose,
  SvgCloseSmall,
  SvgConsole,
  SvgCopy,
  SvgCursor,
  SvgDelete,
  SvgDistance,
  SvgDockBottom,
  SvgDockLeft,
  SvgDockRight,
  SvgDockTop,
  SvgDragHandleVertical,
  SvgDrawing,
  SvgFilter,
  SvgFilterHollow,
  SvgFolder,
  SvgGroupBy,
  SvgGyroscope,
  SvgHand,
  SvgHeight,
  SvgHelpCircular,
  SvgHelpCircularHollow,
  SvgImportantSmall,
  SvgInfo,
  SvgInfoCircular,
  SvgInfoCircularHollow,
  SvgItem,
  SvgLayers,
  SvgLocation,
  SvgLock,
  SvgLockUnlocked,
  SvgLoop,
  SvgMeasure,
  SvgMinimize,
  SvgModel,
  SvgModelFile,
  SvgMoon,
  SvgMore,
  SvgMoreVertical,
  SvgMouseClickLeft,
  SvgMouseClickRight,
  SvgMouseClickWheel,
  SvgPainting,
  SvgPause,
  SvgPin,
  SvgPinHollow,
  SvgPlay,
  SvgProcess,
  SvgRedo,
  SvgRotateLeft,
  SvgScissors,
  SvgSearch,
  SvgSheet,
  SvgSnapsPerpendicular,
  SvgSolidFill,
  SvgStar,
  SvgStatusError,
  SvgStatusErrorHollow,
  SvgStatusRejected,
  SvgStatusRejectedHollow,
  SvgStatusSuccess,
  SvgStatusSuccessHollow,
  SvgStatusWarning,
  SvgSun,
  SvgUndo,
  SvgUpload,
  SvgViewLayouts,
  SvgVisibilityHalf,
  SvgVisibilityHide,
  SvgVisibilityShow,
  SvgWalk,
  SvgWindowArea,
  SvgWindowMaximize,
  SvgWindowPopout,
  SvgWindowSettings,
  SvgWindowZoomIn,
  SvgWindowZoomOut,
} from "#ui/kit/icons/icons.tsx";
export { SpecIcon, type SpecIconProps } from "#ui/kit/icons/SpecIcon.tsx";
export { SvgPath, type SvgPathProps } from "#ui/kit/icons/SvgPath.tsx";
export { toFill } from "#ui/kit/icons/severityIcons.tsx";
export { AutoSuggest, type AutoSuggestData, type AutoSuggestProps } from "#ui/kit/input/AutoSuggest.tsx";
export {
  Button,
  type ButtonProps,
  type ButtonSize,
  type ButtonStyle,
  IconButton,
  type IconButtonProps,
} from "#ui/kit/input/Button.tsx";
export { ButtonGroup, type ButtonGroupProps } from "#ui/kit/input/ButtonGroup.tsx";
export {
  Checkbox,
  type CheckboxProps,
  CheckListBoxItem,
  type CheckListBoxItemProps,
  Radio,
  RadioTile,
  RadioTileGroup,
  type RadioTileGroupProps,
  type RadioTileProps,
  ToggleSwitch,
  type ToggleSwitchProps,
} from "#ui/kit/input/Checkbox.tsx";
export {
  ColorPalette,
  type ColorPaletteProps,
  ColorPicker,
  type ColorPickerProps,
  ColorSwatch,
  type ColorSwatchProps,
} from "#ui/kit/input/ColorPicker.tsx";
export { ColorPickerPopover, type ColorPickerPopoverProps } from "#ui/kit/input/ColorPickerPopover.tsx";
export {
  ColorValue,
  type HslColorProps,
  type HsvColorProps,
  type RgbColorProps,
} from "#ui/kit/input/ColorValue.ts";
export { ComboBox, type ComboBoxProps } from "#ui/kit/input/ComboBox.tsx";
export { DatePicker, type DatePickerProps, getDayClass } from "#ui/kit/input/DatePicker.tsx";
export {
  DebounceSearchBox,
  type DebounceSearchBoxProps,
  DebounceSearchInput,
  type DebounceSearchInputProps,
} from "#ui/kit/input/DebounceSearchBox.tsx";
export {
  defaultCombinedRenderer,
  isInDateRange,
  isSameTime,
  type Meridiem,
  type TimePrecision,
} from "#ui/kit/input/dates.ts";
export { FieldCollection } from "#ui/kit/input/FieldCollection.tsx";
export {
  FileUpload,
  FileUploadCard,
  type FileUploadCardProps,
  type FileUploadProps,
  FileUploadTemplate,
  type FileUploadTemplateProps,
} from "#ui/kit/input/FileUpload.tsx";
export {
  IconInput,
  type IconInputProps,
  Input,
  InputLabel,
  type InputLabelProps,
  type InputProps,
  type InputStatus,
  Textarea,
  type TextareaProps,
  TextInput,
  type TextInputProps,
} from "#ui/kit/input/Input.tsx";
export {
  InputGrid,
  type InputGridProps,
  InputGroup,
  type InputGroupProps,
  InputWithDecorations,
  Label,
  LabelledInput,
  type LabelledInputProps,
  type LabelPlacement,
  type LabelProps,
} from "#ui/kit/input/InputGrid.tsx";
export { LabelledSelectField } from "#ui/kit/input/LabelledSelect.tsx";
export {
  OptionList,
  type OptionListOptions,
  type OptionListProps,
  type SelectOption,
  useOptionList,
} from "#ui/kit/input/OptionList.tsx";
export { processKeyboardNavigation } from "#ui/kit/input/processKeyboardNavigation.ts";
export { DebouncedSearchBox, type DebouncedSearchBoxProps, SearchBox } from "#ui/kit/input/SearchBox.tsx";
export {
  MultipleSelectButton,
  Select,
  type SelectProps,
  SelectTag,
  SelectTagContainer,
  SingleSelectButton,
} from "#ui/kit/input/Select.tsx";
export {
  focusThumb,
  generateSegments,
  getPercentageOfRectangle,
  Slider,
  type SliderProps,
} from "#ui/kit/input/Slider.tsx";
export { StatusMessage, type StatusMessageProps } from "#ui/kit/input/StatusMessage.tsx";
export { TimePicker, type TimePickerProps } from "#ui/kit/input/TimePicker.tsx";
export {
  ContextMenu,
  type ContextMenuHandle,
  ContextMenuItem,
  type ContextMenuItemProps,
  type ContextMenuProps,
  ContextSubMenu,
  type ContextSubMenuProps,
  GlobalContextMenu,
  type GlobalContextMenuProps,
  getContextMenuDirectionFromRelativePosition,
  PopupContextMenu,
  type PopupContextMenuProps,
} from "#ui/kit/overlay/ContextMenu.tsx";
export { autoFlip, ContextMenuDirection } from "#ui/kit/overlay/ContextMenuDirection.ts";
export {
  Dialog,
  DialogBackdrop,
  type DialogBackdropProps,
  DialogButtonBar,
  DialogContent,
  DialogMain,
  type DialogOptions,
  type DialogPlacement,
  type DialogProps,
  DialogTitleBar,
  type DialogTitleBarProps,
  DialogWrapper,
  type DialogWrapperProps,
  Modal,
  ModalButtonBar,
  ModalContent,
  type ModalProps,
} from "#ui/kit/overlay/Dialog.tsx";
export { DivWithOutsideClick, type DivWithOutsideClickProps } from "#ui/kit/overlay/DivWithOutsideClick.tsx";
export {
  DropdownButton,
  type DropdownButtonProps,
  DropdownMenu,
  type DropdownMenuProps,
} from "#ui/kit/overlay/DropdownMenu.tsx";
export {
  DropdownMenuItemShortcuts,
  type DropdownMenuItemShortcutsProps,
} from "#ui/kit/overlay/DropdownMenuItemShortcuts.tsx";
export {
  findFirstFocusableDescendant,
  getInitialFocusElement,
  type InitialFocus,
  isFocusable,
  processFindLastFocusableDescendant,
} from "#ui/kit/overlay/focus.ts";
export {
  Menu,
  MenuContext,
  MenuDivider,
  MenuNameContext,
  type MenuProps,
  PlainMenuItem,
  type PlainMenuItemProps,
} from "#ui/kit/overlay/Menu.tsx";
export { MenuItem, type MenuItemProps } from "#ui/kit/overlay/MenuItem.tsx";
export {
  MessageBox,
  type MessageBoxProps,
  MessageContainer,
  type MessageContainerProps,
} from "#ui/kit/overlay/MessageBox.tsx";
export { type Message, MessageRenderer, type MessageRendererProps } from "#ui/kit/overlay/MessageRenderer.tsx";
export { type Layer, layers, type Overlay } from "#ui/kit/overlay/overlays.ts";
export { Popover, type PopoverProps } from "#ui/kit/overlay/Popover.tsx";
export { isInCorePopup, Popup, type PopupProps, useFocusInside } from "#ui/kit/overlay/Popup.tsx";
export { RelativePosition } from "#ui/kit/overlay/RelativePosition.ts";
export { StandardDialog, type StandardDialogProps } from "#ui/kit/overlay/StandardDialog.tsx";
export { type FoundHotKey, TildeFinder } from "#ui/kit/overlay/TildeFinder.tsx";
export {
  type ShowToast,
  Toaster,
  type ToasterActions,
  type ToastHandle,
  ToastProvider,
  type ToastProviderProps,
  useToaster,
} from "#ui/kit/overlay/Toaster.tsx";
export { Tooltip, type TooltipProps } from "#ui/kit/overlay/Tooltip.tsx";
export {
  type ToastAction,
  type ToastCategory,
  type ToasterSettings,
  type ToasterState,
  type ToastOptions,
  type ToastPlacement,
  type ToastRecord,
  toastReducer,
} from "#ui/kit/overlay/toastReducer.ts";
export { type AnchorOptions, useAnchored } from "#ui/kit/overlay/useAnchored.ts";
export { type CloseWatcherOptions, useCloseWatcher } from "#ui/kit/overlay/useCloseWatcher.ts";
export { OverlayPortal, type OverlayPortalProps, useOverlay } from "#ui/kit/overlay/useOverlay.tsx";
export { useIsScreenFilled, usePopoverApi } from "#ui/kit/overlay/usePopoverApi.ts";
export {
  LoadingBar,
  type LoadingBarProps,
  LoadingIndicator,
  type LoadingIndicatorProps,
  LoadingOverlay,
  LoadingSpinner,
  type LoadingSpinnerProps,
  LoadingStatus,
  type LoadingStatusProps,
} from "#ui/kit/progress/Loading.tsx";
export { MenuItemSkeleton, type MenuItemSkeletonProps } from "#ui/kit/progress/MenuItemSkeleton.tsx";
export {
  ProgressBar,
  type ProgressBarProps,
  ProgressLinear,
  type ProgressLinearProps,
  Spinner,
  type SpinnerProps,
  type Tone,
} from "#ui/kit/progress/ProgressBar.tsx";
export { ProgressRadial, type ProgressRadialProps } from "#ui/kit/progress/ProgressRadial.tsx";
export {
  type CellProps,
  type Column,
  type ColumnWidths,
  type Density,
  type FilterFormProps,
  type FilterTexts,
  getCellStyle,
  getStickyStyle,
  getSubRowStyle,
  getValue,
  isNewColumnWidthsValid,
  isNewTableWidthValid,
  type ShownColumn,
} from "#ui/kit/table/Column.ts";
export {
  DateRangeFilter,
  FilterButtonBar,
  type FilterButtonBarProps,
  NumberRangeFilter,
  TextFilter,
} from "#ui/kit/table/filterForms.tsx";
export {
  between,
  betweenDate,
  type ColumnFilter,
  type FilterAction,
  type FilterType,
  onFilterHandler,
  type TableFilter,
} from "#ui/kit/table/filtering.ts";
export { HeaderCell, type HeaderCellProps } from "#ui/kit/table/HeaderCell.tsx";
export { type RowActions, RowView, type RowViewProps } from "#ui/kit/table/RowView.tsx";
export type { RowGroup, RowSource, ShownRow, SortOrder, TableRow } from "#ui/kit/table/rows.ts";
export { RowExpander, SubRowExpander, type SubRowExpanderProps } from "#ui/kit/table/SubRowExpander.tsx";
export {
  getSelectedData,
  type OnSelect,
  onSelectHandler,
  onShiftSelectHandler,
  onSingleSelectHandler,
  type SelectAction,
  type SelectionMarks,
  type ShiftSelectAction,
} from "#ui/kit/table/selection.ts";
export { ExpanderColumn, type ExpanderColumnOptions } from "#ui/kit/table/slotColumns.tsx";
export { Table, type TableProps, type TableTexts } from "#ui/kit/table/Table.tsx";
export {
  type PaginatorRendererProps,
  TablePaginator,
  type TablePaginatorProps,
} from "#ui/kit/table/TablePaginator.tsx";
export type { FilterValue, RowIds, TableInstance, TableState } from "#ui/kit/table/TableState.ts";
export { type ScrollToRowOptions, useScrollToRow } from "#ui/kit/table/useScrollToRow.ts";
export { type RowPlace, VirtualRows, type VirtualRowsProps } from "#ui/kit/table/VirtualRows.tsx";
export { FallbackStyles } from "#ui/kit/theme/FallbackStyles.tsx";
export { type FutureFlags, FutureFlagsProvider, useFutureFlag } from "#ui/kit/theme/FutureFlags.tsx";
export { importCss } from "#ui/kit/theme/importCss.ts";
export { PortalContext, usePortals } from "#ui/kit/theme/PortalContext.ts";
export { PortalProvider, type PortalProviderProps } from "#ui/kit/theme/PortalProvider.tsx";
export {
  loadStyles,
  type PackageIdentity,
  Root,
  RootContext,
  type RootContextValue,
  type RootProps,
  type StyleSource,
  useInit,
} from "#ui/kit/theme/Root.tsx";
export { ShadowRoot, type ShadowRootProps } from "#ui/kit/theme/ShadowRoot.tsx";
export { SynchronizeTheme, type SynchronizeThemeProps, type ThemeAttributes } from "#ui/kit/theme/SynchronizeTheme.tsx";
export {
  ThemeContext,
  type ThemeContextValue,
  type ThemeOptions,
  type ThemeRequest,
} from "#ui/kit/theme/ThemeContext.ts";
export { ThemeProvider, type ThemeProviderProps, ThemeRoot } from "#ui/kit/theme/ThemeProvider.tsx";
export { useOwnWindow } from "#ui/kit/theme/useOwnWindow.ts";
export { type ParentTheme, useParentThemeAndContext } from "#ui/kit/theme/useParentThemeAndContext.ts";
export { useRootFontSizeWarning } from "#ui/kit/theme/useRootFontSizeWarning.ts";
export { Body, type BodyProps } from "#ui/layout/content/Body.tsx";
export {
  Header,
  type HeaderIcon,
  type HeaderProps,
  HeaderTopBar,
  type HeaderTopBarProps,
} from "#ui/layout/content/Header.tsx";
export { useTabTransientState } from "#ui/layout/content/WidgetContentRenderers.tsx";
export { ScrollableWidgetContent, type ScrollableWidgetContentProps } from "#ui/layout/frontstage/WidgetContent.tsx";
export {
  WidgetPanelsFrontstage,
  type WidgetPanelsFrontstageProps,
} from "#ui/layout/frontstage/WidgetPanelsFrontstage.tsx";
export { createLayoutStore } from "#ui/layout/LayoutContext.ts";
export { NineZone, type NineZoneProps } from "#ui/layout/NineZone.tsx";
export {
  type PreviewFeatures,
  PreviewFeaturesProvider,
  usePreviewFeatures,
  usePreviewFeaturesStore,
} from "#ui/layout/previewFeatures.ts";
export { StandardLayout, type StandardLayoutProps } from "#ui/layout/StandardLayout.tsx";
export { WidgetAction, type WidgetActionProps } from "#ui/layout/widgets/WidgetAction.tsx";
export { type KnownWidgetAction, WidgetActions, type WidgetActionsProps } from "#ui/layout/widgets/WidgetActions.tsx";
export {
  Calculator,
  type CalculatorProps,
  evaluate,
  OperatorButton,
  type OperatorButtonProps,
  SquareButton,
  ValueButton,
  type ValueButtonProps,
} from "#ui/popups/calculator/Calculator.tsx";
export { CalculatorPopup, type CalculatorPopupProps } from "#ui/popups/calculator/CalculatorPopup.tsx";
export { FrameworkUiAdmin } from "#ui/popups/FrameworkUiAdmin.ts";
export {
  InputEditorCommitHandler,
  InputEditorPopup,
  type InputEditorPopupProps,
} from "#ui/popups/InputEditorPopup.tsx";
export { KeyinPalettePopup, type KeyinPalettePopupProps } from "#ui/popups/KeyinPalettePopup.tsx";
export { getKeyinsFromToolList, type KeyinEntry, KeyinFieldLocalization } from "#ui/popups/keyins.ts";
export { MenuButton, MenuButtonPopup, type MenuButtonPopupProps } from "#ui/popups/MenuButtonPopup.tsx";
export {
  type CardPopupOptions,
  type PopupInfo,
  PopupManager,
  type PopupOptions,
  type ToolbarPopupOptions,
} from "#ui/popups/PopupManager.tsx";
export { CardPopup, type CardPopupProps } from "#ui/popups/ToolbarPopup.tsx";
export { ToolSettingsPopup, type ToolSettingsPopupProps } from "#ui/popups/ToolSettingsPopup.tsx";
export { FrameworkTrivec } from "#ui/popups/trivec/FrameworkTrivec.ts";
export { TrivecDialog, type TrivecDialogProps } from "#ui/popups/trivec/TrivecDialog.tsx";
export {
  createFieldStyle,
  TrivecFieldContainer,
  type TrivecFieldContainerProps,
} from "#ui/popups/trivec/TrivecFieldContainer.tsx";
export { TrivecWidget, TrivecWidgetControl } from "#ui/popups/trivec/TrivecWidget.tsx";
export { TrivecStoreProvider, useTrivecStore } from "#ui/popups/trivec/trivecStore.tsx";
export { AlphaSlider } from "#ui/property/color/AlphaSlider.tsx";
export { ColorOptions, type ColorOptionsProps, getCSSColorFromDef } from "#ui/property/color/ColorSwatch.tsx";
export { calculateChange, calculateHue, HueSlider } from "#ui/property/color/HueSlider.tsx";
export { SaturationPicker } from "#ui/property/color/SaturationPicker.tsx";
export { BooleanTypeConverter } from "#ui/property/convert/BooleanTypeConverter.ts";
export { CompositeTypeConverter } from "#ui/property/convert/CompositeTypeConverter.ts";
export { compareStrings } from "#ui/property/convert/compareStrings.ts";
export { convertRecordToString } from "#ui/property/convert/convertRecordToString.ts";
export { EnumTypeConverter } from "#ui/property/convert/EnumTypeConverter.ts";
export { HexadecimalTypeConverter, NavigationPropertyTypeConverter } from "#ui/property/convert/idTypeConverters.ts";
export { MERGED_VALUE } from "#ui/property/convert/mergedValue.ts";
export {
  FloatTypeConverter,
  IntTypeConverter,
  NumericTypeConverterBase,
} from "#ui/property/convert/NumericTypeConverters.ts";
export {
  BasePointTypeConverter,
  Point2dTypeConverter,
  Point3dTypeConverter,
} from "#ui/property/convert/PointTypeConverters.ts";
export { TypeConverter } from "#ui/property/convert/TypeConverter.ts";
export { TypeConverterManager } from "#ui/property/convert/TypeConverterManager.ts";
export { useAsyncValue } from "#ui/property/convert/useAsyncValue.ts";
export { useDebouncedAsyncValue } from "#ui/property/convert/useDebouncedAsyncValue.ts";
export { CommittingEditor, type CommittingEditorProps } from "#ui/property/edit/CommittingEditor.tsx";
export { applyNumericConstraints } from "#ui/property/edit/constraints.ts";
export { EditorInterop } from "#ui/property/edit/EditorInterop.ts";
export { EditorRenderer, type EditorRendererProps } from "#ui/property/edit/EditorRenderer.tsx";
export type { EditorMetadata, EditorProps, EditorSpec } from "#ui/property/edit/EditorSpec.ts";
export { EditorsRegistryProvider, type EditorsRegistryProviderProps } from "#ui/property/edit/EditorsRegistry.tsx";
export { areEqual, type EditorValue, getTextValue, type NumericEditorValue } from "#ui/property/edit/EditorValue.ts";
export { BooleanEditor, ToggleEditor } from "#ui/property/edit/editors/BooleanEditors.tsx";
export { ColorEditor } from "#ui/property/edit/editors/ColorEditor.tsx";
export { DateInput, type DateInputProps, DateTimeEditor } from "#ui/property/edit/editors/DateEditors.tsx";
export { EnumButtonGroupEditor, EnumEditor } from "#ui/property/edit/editors/EnumEditors.tsx";
export {
  CustomNumberEditor,
  FormattedNumericInput,
  type FormattedNumericInputProps,
  useParsedNumberInput,
} from "#ui/property/edit/editors/formattedNumbers.tsx";
export { NumericEditor } from "#ui/property/edit/editors/NumericEditor.tsx";
export { type NumericInputOptions, useNumericInput } from "#ui/property/edit/editors/NumericInputEditor.tsx";
export { getTickLabels, SliderEditor } from "#ui/property/edit/editors/SliderEditor.tsx";
export { FallbackEditor, TextAreaEditor, TextEditor } from "#ui/property/edit/editors/TextEditors.tsx";
export {
  WeightEditor,
  WeightPickerButton,
  type WeightPickerButtonProps,
  weightEditorSpec,
} from "#ui/property/edit/editors/WeightEditor.tsx";
export { CustomNumberPropertyEditor } from "#ui/property/edit/legacy/CustomNumberPropertyEditor.tsx";
export { DateTimePropertyEditor } from "#ui/property/edit/legacy/DateTimePropertyEditor.tsx";
export {
  LockNumberEditor,
  LockNumericEditor,
  type LockNumericEditorProps,
  LockTextEditor,
} from "#ui/property/edit/legacy/DecoratedInput.tsx";
export { EditorContainer, type EditorContainerProps } from "#ui/property/edit/legacy/EditorContainer.tsx";
export { IntlFormatter } from "#ui/property/edit/legacy/IntlFormatter.ts";
export { NumericInputPropertyEditor } from "#ui/property/edit/legacy/NumericInputPropertyEditor.tsx";
export {
  PropertyEditorBase,
  type PropertyEditorProps,
  type PropertyUpdatedArgs,
} from "#ui/property/edit/legacy/PropertyEditor.ts";
export { hasRegisteredEditor, registerDefaultPropertyEditor } from "#ui/property/edit/legacy/PropertyEditorManager.ts";
export {
  IconItem,
  type IconItemProps,
  PopupOkCancelButtons,
  type PopupOkCancelButtonsProps,
} from "#ui/property/edit/legacy/popupButtons.tsx";
export { arePrimitiveValuesEqual, shouldCommit } from "#ui/property/edit/legacy/shouldCommit.ts";
export { TextPropertyEditor } from "#ui/property/edit/legacy/TextPropertyEditor.tsx";
export { TimeField, type TimeFieldProps } from "#ui/property/edit/legacy/TimeField.tsx";
export {
  type EditorSystem,
  PropertyRecordEditor,
  type PropertyRecordEditorProps,
} from "#ui/property/edit/PropertyRecordEditor.tsx";
export { useCommitOnFocusOut } from "#ui/property/edit/useCommitOnFocusOut.ts";
export { useEditor } from "#ui/property/edit/useEditor.ts";
export { buildPropertyFilter } from "#ui/property/filter/buildPropertyFilter.ts";
export {
  PropertyFilterBuilderContext,
  type PropertyFilterBuilderRuleOperatorProps,
  PropertyFilterBuilderRuleRenderingContext,
  type PropertyFilterBuilderRuleValueProps,
} from "#ui/property/filter/contexts.ts";
export { convertFilterToState } from "#ui/property/filter/convertFilterToState.ts";
export {
  getPropertyFilterBuilderOperators,
  usePropertyFilterBuilderOperatorLabels,
} from "#ui/property/filter/operators.ts";
export {
  isPropertyFilterRuleGroup,
  isUnaryPropertyFilterOperator,
  type PropertyFilter,
  type PropertyFilterRule,
  type PropertyFilterRuleGroup,
  PropertyFilterRuleGroupOperator,
  type PropertyFilterRuleOperator,
} from "#ui/property/filter/PropertyFilter.ts";
export { PropertyFilterBuilder, type PropertyFilterBuilderProps } from "#ui/property/filter/PropertyFilterBuilder.tsx";
export { PropertyFilterBuilderActions } from "#ui/property/filter/PropertyFilterBuilderActions.ts";
export {
  PropertyFilterBuilderRenderer,
  type PropertyFilterBuilderRendererProps,
} from "#ui/property/filter/PropertyFilterBuilderRenderer.tsx";
export {
  PropertyFilterBuilderLogicalOperator,
  type PropertyFilterBuilderLogicalOperatorProps,
  PropertyFilterBuilderRuleGroupRenderer,
  type PropertyFilterBuilderRuleGroupRendererProps,
} from "#ui/property/filter/PropertyFilterBuilderRuleGroupRenderer.tsx";
export { PropertyFilterBuilderRuleOperatorRenderer } from "#ui/property/filter/PropertyFilterBuilderRuleOperatorRenderer.tsx";
export {
  getSerializedRangeValue,
  PropertyFilterBuilderRuleRangeValue,
  type RangeValue,
} from "#ui/property/filter/PropertyFilterBuilderRuleRangeValue.ts";
export {
  PropertyFilterBuilderRuleRenderer,
  type PropertyFilterBuilderRuleRendererProps,
  PropertyFilterBuilderToolbar,
  type PropertyFilterBuilderToolbarProps,
} from "#ui/property/filter/PropertyFilterBuilderRuleRenderer.tsx";
export {
  FilterBuilderRulePrimitiveValueRenderer,
  PropertyFilterBuilderRuleValue,
} from "#ui/property/filter/PropertyFilterBuilderRuleValue.tsx";
export {
  findRule,
  findRuleGroup,
  isPropertyFilterBuilderRuleGroup,
  isUnaryPropertyFilterBuilderOperator,
  type PropertyFilterBuilderPath,
  type PropertyFilterBuilderRule,
  type PropertyFilterBuilderRuleGroup,
  type PropertyFilterBuilderRuleGroupItem,
  type PropertyFilterBuilderRuleOperator,
  type PropertyFilterBuilderState,
  ROOT_GROUP_PATH,
} from "#ui/property/filter/PropertyFilterBuilderState.ts";
export {
  defaultPropertyFilterBuilderRuleValidator,
  type PropertyFilterBuilderRuleValidator,
  usePropertyFilterBuilder,
} from "#ui/property/filter/usePropertyFilterBuilder.ts";
export { CustomCategoryContent, type CustomCategoryContentProps } from "#ui/property/grid/CustomCategoryContent.tsx";
export {
  CustomizablePropertyRenderer,
  type CustomizablePropertyRendererProps,
} from "#ui/property/grid/CustomizablePropertyRenderer.tsx";
export { createContextWithMandatoryProvider } from "#ui/property/grid/createContextWithMandatoryProvider.ts";
export { DelayedLoaderRenderer, type DelayedLoaderRendererProps } from "#ui/property/grid/DelayedLoaderRenderer.tsx";
export { useEditorKey } from "#ui/property/grid/EditedValue.tsx";
export {
  FavoritePropertiesRenderer,
  FavoritePropertyList,
  type FavoritePropertyListProps,
} from "#ui/property/grid/FavoritePropertyList.tsx";
export { FlatGridItemNode, type FlatGridItemNodeProps } from "#ui/property/grid/FlatGridItemNode.tsx";
export {
  FlatItemNestedBorderWrapper,
  type FlatItemNestedBorderWrapperProps,
} from "#ui/property/grid/FlatItemNestedBorderWrapper.tsx";
export {
  FlatNonPrimitivePropertyRenderer,
  type FlatNonPrimitivePropertyRendererProps,
} from "#ui/property/grid/FlatNonPrimitivePropertyRenderer.tsx";
export {
  CompositeFilterType,
  CompositePropertyDataFilterer,
} from "#ui/property/grid/filtering/CompositePropertyDataFilterer.ts";
export type { FilteredPropertyData } from "#ui/property/grid/filtering/FilteringPropertyDataProvider.ts";
export {
  FilteringPropertyGrid,
  type FilteringPropertyGridProps,
} from "#ui/property/grid/filtering/FilteringPropertyGrid.tsx";
export {
  FilteredType,
  type IPropertyDataFilterer,
  PropertyCategoryDataFiltererBase,
  type PropertyDataFilterResult,
  PropertyRecordDataFiltererBase,
} from "#ui/property/grid/filtering/PropertyDataFilterer.ts";
export {
  DisplayValuePropertyDataFilterer,
  LabelPropertyDataFilterer,
  PropertyCategoryLabelFilterer,
} from "#ui/property/grid/filtering/textFilterers.ts";
export type { HighlightInfo } from "#ui/property/grid/highlight.ts";
export { createNewPropertyValue } from "#ui/property/grid/model/createNewPropertyValue.ts";
export {
  FlatGridItemType,
  MutableCategorizedPrimitiveProperty,
  MutableCategorizedProperty,
  MutableCustomGridCategory,
  MutableGridCategory,
} from "#ui/property/grid/model/GridItem.ts";
export {
  usePropertyData,
  usePropertyGridEventHandler,
  usePropertyGridModel,
  usePropertyGridModelSource,
  useTrackedPropertyGridModelSource,
} from "#ui/property/grid/model/hooks.ts";
export { MutableGridItemFactory } from "#ui/property/grid/model/MutableGridItemFactory.ts";
export type { MutablePropertyGridModel, PropertyGridModel } from "#ui/property/grid/model/PropertyGridModel.ts";
export { PropertyGridEventHandler, PropertyGridModelSource } from "#ui/property/grid/model/PropertyGridModelSource.ts";
export {
  NonPrimitivePropertyRenderer,
  type NonPrimitivePropertyRendererProps,
} from "#ui/property/grid/NonPrimitivePropertyRenderer.tsx";
export {
  CATEGORY_HEADER_HEIGHT,
  CATEGORY_PROPERTY_HEIGHT,
  calculateNodeHeight,
  VERTICAL_CATEGORY_PROPERTY_HEIGHT,
} from "#ui/property/grid/nodeHeights.ts";
export { PropertyCategoryBlock, type PropertyCategoryBlockProps } from "#ui/property/grid/PropertyCategoryBlock.tsx";
export {
  type PropertyCategoryRenderer,
  PropertyCategoryRendererManager,
  type PropertyCategoryRendererProps,
} from "#ui/property/grid/PropertyCategoryRendererManager.ts";
export {
  type IPropertyDataProvider,
  type PropertyCategory,
  type PropertyData,
  PropertyDataChangeEvent,
} from "#ui/property/grid/PropertyData.ts";
export { PropertyGridCommons } from "#ui/property/grid/PropertyGridCommons.ts";
export { PropertyGridContextConsumer } from "#ui/property/grid/PropertyGridContext.ts";
export {
  ActionButtonList,
  type ActionButtonListProps,
  type ActionButtonRenderer,
  type ActionButtonRendererProps,
} from "#ui/property/grid/rows/ActionButtonList.tsx";
export {
  NonPrimitivePropertyLabelRenderer,
  type NonPrimitivePropertyLabelRendererProps,
  PrimitivePropertyLabelRenderer,
  type PrimitivePropertyLabelRendererProps,
  PropertyLabelRenderer,
  type PropertyLabelRendererProps,
} from "#ui/property/grid/rows/labels.tsx";
export { PropertyRenderer, type PropertyRendererProps } from "#ui/property/grid/rows/PropertyRows.tsx";
export { PropertyView, type PropertyViewProps } from "#ui/property/grid/rows/PropertyView.tsx";
export {
  ControlledSelectableContent,
  type ControlledSelectableContentProps,
  SelectableContent,
  type SelectableContentProps,
} from "#ui/property/grid/SelectableContent.tsx";
export { useHasCustomEditor } from "#ui/property/grid/useHasCustomEditor.ts";
export type { OnPropertyUpdated, PropertyEdit } from "#ui/property/grid/usePropertyEdits.ts";
export {
  VirtualizedPropertyGrid,
  type VirtualizedPropertyGridProps,
} from "#ui/property/grid/VirtualizedPropertyGrid.tsx";
export {
  VirtualizedPropertyGridWithDataProvider,
  type VirtualizedPropertyGridWithDataProviderProps,
} from "#ui/property/grid/VirtualizedPropertyGridWithDataProvider.tsx";
export { adjustFormatterSpec, convertValueFromDisplayToPersistence } from "#ui/property/quantity/convertQuantity.ts";
export {
  createCheckboxFormatPropEditor,
  createSelectFormatPropEditor,
  createTextInputFormatPropEditor,
} from "#ui/property/quantity/format/createFormatPropEditors.tsx";
export { FormatPanel, type FormatPanelProps } from "#ui/property/quantity/format/FormatPanel.tsx";
export { FormatPrecision, type FormatPrecisionProps } from "#ui/property/quantity/format/FormatPrecision.tsx";
export {
  DecimalSeparatorSelector,
  ScientificTypeSelector,
  type ScientificTypeSelectorProps,
  SignOptionSelector,
  type SignOptionSelectorProps,
  StationSizeSelector,
  type StationSizeSelectorProps,
  ThousandsSelector,
  UomSeparatorSelector,
} from "#ui/property/quantity/format/FormatSelectors.tsx";
export { getPossibleUnits } from "#ui/property/quantity/format/getPossibleUnits.ts";
export { getFormatterParserSpec } from "#ui/property/quantity/getFormatterParserSpec.ts";
export { getHighPrecisionFormatTraits } from "#ui/property/quantity/getHighPrecisionFormatTraits.ts";
export { formatKoqValue, KoqPropertyValueRenderer } from "#ui/property/quantity/KoqPropertyValueRenderer.tsx";
export {
  QuantityEditor,
  QuantityInput,
  type QuantityInputProps,
  useQuantityInfo,
} from "#ui/property/quantity/QuantityEditor.tsx";
export { useFormattingChangeVersion } from "#ui/property/quantity/useFormattingChangeVersion.ts";
export { useVarnixConnection, VarnixConnectionContext } from "#ui/property/quantity/VarnixConnectionContext.ts";
export { colorDecimalToHex, getBackgroundColor, getForegroundColor } from "#ui/property/render/itemColors.ts";
export { MergedPropertyValueRenderer } from "#ui/property/render/MergedPropertyValueRenderer.tsx";
export {
  MultilineTextPropertyValueRendererImpl,
  type MultilineTextPropertyValueRendererImplProps,
} from "#ui/property/render/MultilineTextPropertyValueRenderer.tsx";
export { ArrayPropertyValueRenderer, StructPropertyValueRenderer } from "#ui/property/render/nonPrimitiveRenderers.tsx";
export {
  DoublePropertyValueRenderer,
  NavigationPropertyValueRenderer,
  PrimitivePropertyValueRenderer,
  PrimitivePropertyValueRendererImpl,
  type PrimitivePropertyValueRendererImplProps,
  UrlPropertyValueRenderer,
  useRenderedStringValue,
} from "#ui/property/render/PrimitivePropertyValueRenderer.tsx";
export {
  PropertyContainerType,
  type PropertyValueRenderer,
  type PropertyValueRendererContext,
  type ValueRenderers,
} from "#ui/property/render/PropertyValueRenderer.ts";
export { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
export {
  DEFAULT_LINKS_HANDLER,
  renderText,
  Tag,
  type TagProps,
  URI_PROPERTY_LINK_HANDLER,
  useTagHref,
} from "#ui/property/render/renderText.tsx";
export { withContextStyle } from "#ui/property/render/withContextStyle.tsx";
export { adjustDateToTimezone, toDateString, toTimeString } from "#ui/property/text/dateTexts.ts";
export {
  HIGHLIGHT_ACTIVE_CLASS_NAME,
  HighlightedText,
  type HighlightedTextProps,
} from "#ui/property/text/HighlightedText.tsx";
export { matchLinks } from "#ui/property/text/matchLinks.ts";
export { UiComponents } from "#ui/property/UiComponents.ts";
export { UiVarnixComponents } from "#ui/property/UiVarnixComponents.ts";
export { ContentControl } from "#ui/stage/content/ContentControl.ts";
export { ContentGroup, type ContentGroupProps, type ContentProps } from "#ui/stage/content/ContentGroup.ts";
export { ContentGroupProvider } from "#ui/stage/content/ContentGroupProvider.ts";
export {
  ContentLayout,
  ContentLayoutContext,
  type ContentLayoutProps,
  ContentWrapper,
  type ContentWrapperProps,
  SingleContentContainer,
  type SingleContentContainerProps,
  useRenderActiveStrip,
  WidgetPanelsFrontstageContent,
} from "#ui/stage/content/ContentLayout.tsx";
export { ContentLayoutDef, StandardContentLayouts } from "#ui/stage/content/ContentLayoutDef.ts";
export { ContentOverlay, type ContentOverlayProps } from "#ui/stage/content/ContentOverlay.tsx";
export { InternalContentViewManager } from "#ui/stage/content/InternalContentViewManager.ts";
export { Pane, type PaneProps, Resizer, type ResizerProps } from "#ui/stage/content/SplitPane.tsx";
export { useContentOverlayStore, useTrackContentOverlay } from "#ui/stage/content/useContentOverlayStore.ts";
export { useTranslation } from "#ui/stage/frameworkTexts.ts";
export { ConfigurableUiContext } from "#ui/stage/frontstage/ConfigurableUiContext.ts";
export {
  FRONTSTAGE_SETTINGS_NAMESPACE,
  getFrontstageStateSettingName,
} from "#ui/stage/frontstage/deleteSavedLayout.ts";
export {
  type FrontstageConfig,
  type FrontstageProvider,
  getStagePanel,
  type StagePanelConfig,
  StagePanelState,
} from "#ui/stage/frontstage/FrontstageConfig.ts";
export { FrontstageDef } from "#ui/stage/frontstage/FrontstageDef.ts";
export { InternalFrontstageManager } from "#ui/stage/frontstage/InternalFrontstageManager.ts";
export type { ModalFrontstageInfo } from "#ui/stage/frontstage/ModalFrontstageInfo.ts";
export { TimeTracker } from "#ui/stage/frontstage/TimeTracker.ts";
export { useActiveFrontstageDef } from "#ui/stage/frontstage/useActiveFrontstageDef.ts";
export { useSpecificWidgetDef } from "#ui/stage/frontstage/useSpecificWidgetDef.ts";
export {
  type AbstractBackstageItem,
  AbstractStagePanelLocation,
  type AbstractStatusBarItem,
  type AbstractToolbarItem,
  type AbstractWidget,
  fromAbstractBackstageItem,
  fromAbstractIcon,
  fromAbstractStagePanelLocation,
  fromAbstractStatusBarItem,
  fromAbstractToolbarItem,
  fromAbstractWidget,
  IconHelper,
  toAbstractBackstageItem,
  toAbstractStagePanelLocation,
  toAbstractStatusBarItem,
  toAbstractToolbarItem,
} from "#ui/stage/items/abstractItems.ts";
export {
  type BackstageActionItem,
  type BackstageItem,
  type BackstageStageLauncher,
  isBackstageActionItem,
  isBackstageStageLauncher,
} from "#ui/stage/items/BackstageItem.ts";
export {
  ConditionalBooleanValue,
  ConditionalIconItem,
  ConditionalStringValue,
} from "#ui/stage/items/ConditionalValue.ts";
export {
  isStatusBarCustomItem,
  isStatusBarLabelItem,
  type StatusBarActionItem,
  type StatusBarCustomItem,
  type StatusBarItem,
  StatusBarItemUtilities,
  type StatusBarLabelItem,
  StatusBarSection,
} from "#ui/stage/items/StatusBarItem.ts";
export {
  isToolbarActionItem,
  isToolbarCustomItem,
  isToolbarGroupItem,
  type ToolbarActionItem,
  type ToolbarCustomItem,
  type ToolbarGroupItem,
  type ToolbarItem,
  ToolbarItemUtilities,
  ToolbarOrientation,
  ToolbarUsage,
} from "#ui/stage/items/ToolbarItem.ts";
export { isProviderItem } from "#ui/stage/items/UiItem.ts";
export { UiItemsManager } from "#ui/stage/items/UiItemsManager.ts";
export { StageUsage, type UiItemsProvider, type UiItemsProviderOverrides } from "#ui/stage/items/UiItemsProvider.ts";
export { createNineZoneState, createPanelsState } from "#ui/stage/nineZone/createNineZoneState.ts";
export {
  addFloatingWidget,
  bringToFront,
  createFloatingWidgetState,
  defaultFloatingPosition,
  defaultFloatingSize,
  removeFloatingWidget,
  updateFloatingWidgetState,
} from "#ui/stage/nineZone/floatingWidgets.ts";
export { getSendBackHomeState } from "#ui/stage/nineZone/getSendBackHomeState.ts";
export type { LayoutAction, PanelSection } from "#ui/stage/nineZone/LayoutAction.ts";
export {
  type FloatingWidgetLocation,
  getTabLocation,
  getWidgetLocation,
  isFloatingTabLocation,
  isFloatingWidgetLocation,
  isPanelTabLocation,
  isPopoutTabLocation,
  isPopoutWidgetLocation,
  type PopoutWidgetLocation,
  type TabLocation,
} from "#ui/stage/nineZone/locations.ts";
export type {
  FloatingWidgetState,
  NineZoneState,
  PanelSide,
  PanelSizeSpec,
  PanelState,
  PanelsState,
  PopoutWidgetState,
  PositionProps,
  PreferredPanelSize,
  SavedTabState,
  TabState,
  ToolSettingsState,
  WidgetRecord,
} from "#ui/stage/nineZone/NineZoneState.ts";
export { addTabToPanelSection, NineZoneStateReducer } from "#ui/stage/nineZone/NineZoneStateReducer.ts";
export {
  addPanelWidget,
  getPanelPixelSizeFromSpec,
  getPanelSize,
  getWidgetPanelSectionId,
  insertPanelWidget,
  removePanelWidget,
  updatePanelState,
} from "#ui/stage/nineZone/panels.ts";
export { addPopoutWidget, createPopoutWidgetState, removePopoutWidget } from "#ui/stage/nineZone/popoutWidgets.ts";
export {
  getSavedTabIndex,
  hideTab,
  openWidgetTab,
  showWidgetTab,
  sortIndexes,
  unhideTab,
} from "#ui/stage/nineZone/showTabs.ts";
export {
  addRemovedTab,
  addTabToWidget,
  defaultHomeState,
  getAllTabsFromWidget,
  insertTabToWidget,
  isFloatingWidgetRestoreState,
  isPanelWidgetRestoreState,
  removeTab,
  removeTabFromWidget,
  removeWidget,
  setWidgetActiveTabId,
  updateSavedTabState,
  updateTabState,
} from "#ui/stage/nineZone/tabs.ts";
export { addDockedToolSettings, addWidgetToolSettings } from "#ui/stage/nineZone/toolSettings.ts";
export { addWidgetState, createWidgetState, updateWidgetState } from "#ui/stage/nineZone/widgetRecords.ts";
export { StagePanelLocation, StagePanelSection } from "#ui/stage/StagePanelLocation.ts";
export { useActiveVarnixConnection } from "#ui/stage/state/activeModel.ts";
export {
  getActiveViewport,
  isNoSelectionActive,
  selectionContextStateFunc,
  useActiveViewport,
} from "#ui/stage/state/activeViewport.ts";
export { createStateContainer } from "#ui/stage/state/createStateContainer.ts";
export type { CursorMenuPayload, FrameworkState, SelectionScope } from "#ui/stage/state/FrameworkState.ts";
export { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
export { type StateContainer, useFrameworkState } from "#ui/stage/state/frameworkStore.ts";
export { ReducerRegistry } from "#ui/stage/state/ReducerRegistry.ts";
export { UiStateStorageHandler, useUiStateStorageHandler } from "#ui/stage/state/UiStateStorageHandler.tsx";
export { getUiStateStorage } from "#ui/stage/state/uiStateStorage.ts";
export { hasEventOfInterest } from "#ui/stage/sync/hasEventOfInterest.ts";
export { SyncUiEventDispatcher } from "#ui/stage/sync/SyncUiEventDispatcher.ts";
export { SyncUiEventId } from "#ui/stage/sync/SyncUiEventId.ts";
export type { SyncUiEventArgs } from "#ui/stage/sync/UiEventDispatcher.ts";
export { useConditionalProp, useConditionalValue, useSyncUiEvents } from "#ui/stage/sync/useConditionalValue.ts";
export { ToolInformation } from "#ui/stage/toolSettings/ToolInformation.ts";
export { type ToolSettingsEntry, ToolUiProvider } from "#ui/stage/toolSettings/ToolUiProvider.ts";
export { ToolUtilities } from "#ui/stage/toolSettings/ToolUtilities.ts";
export type { CanFloatWidgetOptions, WidgetConfig } from "#ui/stage/WidgetConfig.ts";
export { WidgetState } from "#ui/stage/WidgetState.ts";
export {
  ConfigurableBase,
  type ConfigurableCreateInfo,
  ConfigurableUiControl,
  ConfigurableUiControlType,
  NavigationAidControl,
  WidgetControl,
} from "#ui/stage/widgets/ConfigurableUiControl.ts";
export { getWidgetState } from "#ui/stage/widgets/getWidgetState.ts";
export { InternalConfigurableUiManager } from "#ui/stage/widgets/InternalConfigurableUiManager.ts";
export { findLocation, useWidget, useWidgetDirection } from "#ui/stage/widgets/useWidget.ts";
export { WidgetDef, WidgetType } from "#ui/stage/widgets/WidgetDef.ts";
export { ControlledTree, type ControlledTreeProps } from "#ui/tree/ControlledTree.tsx";
export { getLabel } from "#ui/tree/getLabel.tsx";
export { type HighlightableTreeProps, HighlightingEngine } from "#ui/tree/HighlightingEngine.tsx";
export { DelayedSpinner, type DelayedSpinnerProps, Loader, type LoaderProps } from "#ui/tree/Loader.tsx";
export {
  AbstractTreeNodeLoader,
  type TreeNodeLoader,
  type TreeNodeLoadResult,
} from "#ui/tree/load/AbstractTreeNodeLoader.ts";
export {
  convertToTreeModelNodeInput,
  handleLoadedNodeHierarchy,
  updateChildren,
} from "#ui/tree/load/handleLoadedNodeHierarchy.ts";
export {
  type LoadedNodeHierarchy,
  type LoadedNodeHierarchyItem,
  loadHierarchy,
  requestLoadedHierarchy,
} from "#ui/tree/load/loadHierarchy.ts";
export { PagedTreeNodeLoader } from "#ui/tree/load/PagedTreeNodeLoader.ts";
export { SimpleTreeDataProvider, type SimpleTreeDataProviderHierarchy } from "#ui/tree/load/SimpleTreeDataProvider.ts";
export type {
  PageOptions,
  TreeDataProvider,
  TreeDataSource,
  TreePagedDataProvider,
} from "#ui/tree/load/TreeDataProvider.ts";
export { cloneSubtree, MutableTreeModel, type MutableTreeModelNode } from "#ui/tree/model/MutableTreeModel.ts";
export {
  isTreeModelNode,
  isTreeModelNodePlaceholder,
  isTreeModelRootNode,
  type TreeModel,
  type TreeModelNode,
  type TreeModelNodeInput,
  type TreeModelNodePlaceholder,
  type TreeModelRootNode,
  type TreeNodeEditing,
} from "#ui/tree/model/TreeModel.ts";
export { TreeModelSource, useTreeModel } from "#ui/tree/model/TreeModelSource.ts";
export { CheckBoxState, type ItemStyle, type TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
export { computeVisibleNodes, getVisibleDescendants, type VisibleTreeNodes } from "#ui/tree/model/visibleNodes.ts";
export { useNodeLoading, useRootNodeLoader } from "#ui/tree/nodeLoading.ts";
export { BatchSelectionOperation } from "#ui/tree/select/BatchSelectionOperation.ts";
export { TreeEventDispatcher } from "#ui/tree/select/TreeEventDispatcher.ts";
export type {
  TreeCheckboxStateChangeEventArgs,
  TreeEvents,
  TreeNodeEventArgs,
  TreeSelectionModificationEventArgs,
  TreeSelectionReplacementEventArgs,
} from "#ui/tree/select/TreeEvents.ts";
export {
  isRangeSelection,
  type RangeSelection,
  SelectionMode,
  type TreeSelection,
  type TreeSelectionChange,
} from "#ui/tree/select/TreeSelection.ts";
export { TreeSelectionManager } from "#ui/tree/select/TreeSelectionManager.ts";
export { TreeEventHandler } from "#ui/tree/TreeEventHandler.ts";
export { TreeNodeEditor, type TreeNodeEditorProps } from "#ui/tree/TreeNodeEditor.tsx";
export type { TreeActions, TreeNodeRendererProps } from "#ui/tree/TreeNodeRenderer.tsx";
export {
  TreeRenderer,
  type TreeRendererHandle,
  type TreeRendererProps,
  useScrollToActiveMatch,
} from "#ui/tree/TreeRenderer.tsx";
export { Cube, type CubeProps } from "#ui/view/cube/Cube.tsx";
export { CubeNavigationAid, type CubeNavigationAidProps } from "#ui/view/cube/CubeNavigationAid.tsx";
export {
  getArrowRotationAndFace,
  snapVectorToCubeFeatures,
  snapWorldToViewMatrixToCubeFeatures,
} from "#ui/view/cube/cubeRotations.ts";
export { Face } from "#ui/view/cube/Face.ts";
export { Pointer } from "#ui/view/cube/Pointer.ts";
export { PointerButton, type PointerButtonProps } from "#ui/view/cube/PointerButton.tsx";
export { findRotatedWindowDimensions, MapMode } from "#ui/view/drawing/DrawingMap.ts";
export { DrawingNavigationAid, type DrawingNavigationAidProps } from "#ui/view/drawing/DrawingNavigationAid.tsx";
export { SheetNavigationAid, type SheetNavigationAidProps } from "#ui/view/sheet/SheetNavigationAid.tsx";
export { AnalysisAnimationTimelineDataProvider } from "#ui/view/timeline/AnalysisAnimationTimelineDataProvider.ts";
export { BaseTimelineDataProvider, type PlaybackSettings } from "#ui/view/timeline/BaseTimelineDataProvider.ts";
export { CalendarButton } from "#ui/view/timeline/CalendarButton.tsx";
export { PlayButton, type PlayButtonProps } from "#ui/view/timeline/PlayButton.tsx";
export { RailMarkers, type RailMarkersProps } from "#ui/view/timeline/RailMarkers.tsx";
export { ScheduleAnimationTimelineDataProvider } from "#ui/view/timeline/ScheduleAnimationTimelineDataProvider.ts";
export { SolarTimeline, type SolarTimelineProps } from "#ui/view/timeline/SolarTimeline.tsx";
export { type SolarDataProvider, SolarTimelineDataProvider } from "#ui/view/timeline/SolarTimelineDataProvider.ts";
export { TimelineComponent, type TimelineComponentProps } from "#ui/view/timeline/TimelineComponent.tsx";
export {
  generateToolTipText,
  getDateMarker,
  markDateInTimelineRange,
  type TimelineDateMarkerProps,
} from "#ui/view/timeline/timelineTexts.tsx";
export { useAnimation } from "#ui/view/timeline/useAnimation.ts";
export { useFocusedThumb } from "#ui/view/timeline/useFocusedThumb.ts";
export { ViewportComponent, type ViewportComponentProps } from "#ui/view/ViewportComponent.tsx";
export { ViewportComponentEvents } from "#ui/view/ViewportComponentEvents.ts";
