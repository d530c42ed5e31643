/*
 * Shows the selected elements of the open model in a table, and opens the panel that holds it. The
 * connection comes from the open model, the rows from the unified selection storage. A failure
 * while rendering ends in the fallback of the guard, while a zoom that fails after a double click
 * does so later, in a promise, and goes to `reportFailure` instead.
 */
import { Table2 } from "lucide-react";
import { SelectionTable } from "#features/panels/table/SelectionTable.tsx";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import { describeFailure, reportFailure } from "#product/logging/reportFailure.ts";
import { text } from "#product/texts.ts";
import { UiFramework } from "#ui/framework/UiFramework.ts";
import { FailureGuard } from "#ui/kit/frame/FailureGuard.tsx";
import { createLineIcon } from "#ui/kit/icons/createIcon.tsx";
import { VarnixConnectionContext } from "#ui/property/quantity/VarnixConnectionContext.ts";
import { WidgetState } from "#ui/stage/WidgetState.ts";
import { useCurrentSelection, useOpenModel } from "./OpenModelContext.ts";
import { zoomToElement } from "./zoomToSelected.tsx";

/** The panel with the table of all that is selected. */
export const elementsTableId = "lumaro:table";

export const SvgTable = createLineIcon(Table2);

export function showElementsTable(): void {
  UiFramework.frontstages.setWidgetState(elementsTableId, WidgetState.Open);
}

/** All that is selected in the open model, to compare it. */
export function ElementsTable() {
  const { connection } = useOpenModel();
  const selected = useCurrentSelection();
  // Comes after both hooks, so that they run in the same order whether or not there is a
  // connection.
  if (!connection) return null;
  // The selection is another object after each change, so a table that failed for one selection
  // gets another try with the next.
  return (
    <FailureGuard resetKey={selected} fallback={renderFailure}>
      <VarnixConnectionContext value={connection}>
        <SelectionTable
          varnix={connection}
          selectionStorage={getUnifiedSelectionStorage()}
          onRowDoubleClick={({ id }) => void zoomToElement(id).catch(reportFailure)}
        />
      </VarnixConnectionContext>
    </FailureGuard>
  );
}

/** Shown where properties can't be. */
export function renderFailure(error: unknown) {
  return (
    <p role="alert" className="hint">
      {text("properties.failed", { reason: describeFailure(error) })}
    </p>
  );
}
