/*
 * Chooses by the number of selected elements between a hint, a way to the elements table and a
 * property grid. Around the grid, the panel sets up the selection storage, connection, editors,
 * load time metrics and preferences that it works with. `SelectedProperties` then picks one of two
 * grids. The object from `useCurrentSelection` runs through all of it: it gives the count, resets
 * the failure guard and is the subject of the grid.
 */
import { MultiElementPropertyGrid } from "#features/panels/properties/MultiElementPropertyGrid.tsx";
import {
  PropertyGridContent,
  type PropertyGridContentProps,
} from "#features/panels/properties/PropertyGridContent.tsx";
import { PreferencesContext, type PreferencesStorage } from "#features/panels/properties/useEmptyValuesSetting.ts";
import { TelemetryContextProvider } from "#features/panels/tree/widget/TelemetryContext.tsx";
import { UnifiedSelectionStorageContext } from "#features/presentation/selection/UnifiedSelectionContext.tsx";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import type { ModelContents } from "#product/model/ModelContents.ts";
import { maxElementsWithProperties } from "#product/model/SelectedElements.ts";
import { text } from "#product/texts.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { Button, IconButton } from "#ui/kit/input/Button.tsx";
import { EditorsRegistryProvider } from "#ui/property/edit/EditorsRegistry.tsx";
import { quantityEditorSpec } from "#ui/property/quantity/QuantityEditor.tsx";
import { VarnixConnectionContext } from "#ui/property/quantity/VarnixConnectionContext.ts";
import { renderFailure, SvgTable, showElementsTable } from "./ElementsTable.tsx";
import { useCurrentSelection, useOpenModel } from "./OpenModelContext.ts";

/**
 * Kept outside the component, so that each render passes the same array.
 */
const editors = [quantityEditorSpec];
/** Links to other elements select them there. */
const pageSelection = { storage: getUnifiedSelectionStorage() };
/**
 * Wraps the synchronous `localStorage` in promises, so that a write that throws, as with a full
 * storage, becomes a rejection. A missing key gives `undefined` instead of `null`, while a stored
 * empty string stays as it is.
 */
const preferences: PreferencesStorage = {
  get: async (key) => localStorage.getItem(key) ?? undefined,
  set: async (key, value) => localStorage.setItem(key, value),
};

/**
 * Sends seconds: a duration of 250 milliseconds is recorded as 0.25. A metric that can't be sent
 * is reported and doesn't disturb the panel.
 */
function recordLoadTime(featureName: string, durationMs: number): void {
  LumaroIpcApp.callRoot.recordMetric(`Properties.${featureName}`, durationMs / 1000).catch(reportFailure);
}

/** What is known of the selected elements. What differs between them is marked. */
export function PropertiesPanel() {
  const contents = useOpenModel();
  const current = useCurrentSelection();
  const { count } = current;
  if (count === 0) return <p className="hint">{text("properties.hint")}</p>;
  // A count equal to the limit still gets the grid; one more leads to the table.
  if (count > maxElementsWithProperties)
    return (
      <div className="hint">
        <p>{text("properties.tooMany", { count, max: maxElementsWithProperties })}</p>
        <Button startIcon={<SvgTable />} onClick={showElementsTable}>
          {text("properties.showTable")}
        </Button>
      </div>
    );
  // Another selection resets the guard, so a failure with one element doesn't keep the properties
  // of the next from showing.
  return (
    <FailureGuard resetKey={current} fallback={renderFailure}>
      <UnifiedSelectionStorageContext value={pageSelection}>
        <VarnixConnectionContext value={contents.connection}>
          <EditorsRegistryProvider editors={editors}>
            <TelemetryContextProvider onPerformanceMeasured={recordLoadTime}>
              <PreferencesContext value={preferences}>
                <SelectedProperties contents={contents} current={current} />
              </PreferencesContext>
            </TelemetryContextProvider>
          </EditorsRegistryProvider>
        </VarnixConnectionContext>
      </UnifiedSelectionStorageContext>
    </FailureGuard>
  );
}

interface SelectedPropertiesProps {
  readonly contents: ModelContents;
  readonly current: ModelContents["selected"]["current"];
}

function SelectedProperties({ contents, current }: SelectedPropertiesProps) {
  const { count, instanceKeys } = current;
  const { access, properties } = contents.selected;
  // Both grids get these. With one element the title stays `undefined`; from two on it tells their
  // count.
  const grid: PropertyGridContentProps = {
    dataProvider: properties,
    subject: current,
    title: count > 1 ? text("elementCount", { count }) : undefined,
    editorSystem: "new",
    onPropertyUpdated: contents.changeProperty,
  };
  // Only the grid with `access` takes the instance keys and a button to the table; the other shows
  // the plain content from the same data provider.
  return access ? (
    <MultiElementPropertyGrid
      {...grid}
      access={access}
      instanceKeys={instanceKeys}
      selectionControls={
        <IconButton styleType="borderless" label={text("properties.showTable")} onClick={showElementsTable}>
          <SvgTable />
        </IconButton>
      }
    />
  ) : (
    <PropertyGridContent {...grid} />
  );
}
