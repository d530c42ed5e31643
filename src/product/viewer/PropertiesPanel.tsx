import { useCallback, useSyncExternalStore } from "react";
import { UnifiedSelectionStorageContext } from "#features/presentation/selection/UnifiedSelectionContext.tsx";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import { describeFailure } from "#product/logging/reportFailure.ts";
import type { ModelContents } from "#product/model/ModelContents.ts";
import { maxElementsWithProperties } from "#product/model/SelectedElements.ts";
import { text } from "#product/texts.ts";
import { useContainerWidth } from "#ui/kit/foundation/elementHooks.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { EditorsRegistryProvider } from "#ui/property/edit/EditorsRegistry.tsx";
import { usePropertyData } from "#ui/property/grid/model/hooks.ts";
import { VirtualizedPropertyGridWithDataProvider } from "#ui/property/grid/VirtualizedPropertyGridWithDataProvider.tsx";
import { quantityEditorSpec } from "#ui/property/quantity/QuantityEditor.tsx";
import { VarnixConnectionContext } from "#ui/property/quantity/VarnixConnectionContext.ts";
import { PropertyValueRendererManager } from "#ui/property/render/PropertyValueRendererManager.ts";
import { useOpenModel } from "./OpenModelContext.ts";
import "./PropertiesPanel.css";

/** In a panel that is less wide, values stand below their names. */
const minWidthForTwoColumns = 220;
const editors = [quantityEditorSpec];
/** Links to other elements select them there. */
const pageSelection = { storage: getUnifiedSelectionStorage() };

/** What is known of the selected elements. What differs between them is marked. */
export function PropertiesPanel() {
  const contents = useOpenModel();
  const { selected } = contents;
  const current = useSyncExternalStore(
    useCallback((onChange) => selected.onChanged.addListener(onChange), [selected]),
    () => selected.current,
  );
  const { count } = current;
  if (count === 0) return <p className="hint">{text("properties.hint")}</p>;
  if (count > maxElementsWithProperties) return <p className="hint">{text("properties.tooMany", { count })}</p>;
  return (
    <FailureGuard resetKey={current} fallback={renderFailure}>
      <UnifiedSelectionStorageContext value={pageSelection}>
        <VarnixConnectionContext value={contents.connection}>
          <EditorsRegistryProvider editors={editors}>
            <SelectedProperties contents={contents} count={count} />
          </EditorsRegistryProvider>
        </VarnixConnectionContext>
      </UnifiedSelectionStorageContext>
    </FailureGuard>
  );
}

function renderFailure(error: unknown) {
  return (
    <p role="alert" className="hint">
      {text("properties.failed", { reason: describeFailure(error) })}
    </p>
  );
}

interface SelectedPropertiesProps {
  readonly contents: ModelContents;
  readonly count: number;
}

function SelectedProperties({ contents, count }: SelectedPropertiesProps) {
  const dataProvider = contents.selected.properties;
  const { value: data } = usePropertyData({ dataProvider });
  const [container, width] = useContainerWidth<HTMLDivElement>();
  const label = data && PropertyValueRendererManager.defaultManager.render(data.label);
  return (
    <div className="properties">
      <header>
        <h2>{count > 1 ? text("elementCount", { count }) : label}</h2>
        <p>{data?.description}</p>
      </header>
      <div ref={container} className="property-grid">
        <VirtualizedPropertyGridWithDataProvider
          dataProvider={dataProvider}
          width={width}
          horizontalOrientationMinWidth={minWidthForTwoColumns}
          editorSystem="new"
          onPropertyUpdated={contents.changeProperty}
        />
      </div>
    </div>
  );
}
