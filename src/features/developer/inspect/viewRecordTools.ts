/*
 * Carries a view out of the app as JSON text and back in, through key-in tools. To save, the
 * selected view becomes a plain record, which is stringified and put on the clipboard. To apply,
 * the text is parsed, the view's class is looked up by the name in the record, and the new view is
 * built and loaded before the selected viewport changes to it. A stored view can also be loaded by
 * its id, without any record. Failures of these steps are shown as messages.
 */
import type { ViewStateProps } from "#common/element/ViewStateProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { parseArgs } from "#features/developer/keyin/arguments.ts";
import { copyStringToClipboard } from "#features/developer/keyin/copyStringToClipboard.ts";
import { describeFailure, tell, tellError, translate } from "#features/developer/keyin/developerTexts.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { ViewStateClass } from "#frontend/connection/ConnectionViews.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { Tool } from "#frontend/tools/input/Tool.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";

export function serializeViewState(view: ViewState): ViewStateProps {
  return view.toProps();
}

/** Makes a view of its record, and loads all that it takes to show it. */
export async function deserializeViewState(props: ViewStateProps, varnix: VarnixConnection): Promise<ViewState> {
  const className = props.viewDefinitionProps?.classFullName;
  // Without a class name the lookup is skipped, so that case ends in the same error as a class
  // that isn't found.
  const viewClass = className && (await varnix.findClassFor<ViewStateClass>(className, undefined));
  if (!viewClass) throw new Error("Class not found");
  const view = viewClass.createFromProps(props, varnix);
  if (!view) throw new Error("Failed to construct ViewState");
  await view.load();
  return view as ViewState;
}

/** Copies the record of the selected view; with "q=1" as an argument for "ApplyView". */
export class SaveViewTool extends Tool {
  static override readonly toolId = "SaveView";
  static override readonly maxArgs = 1;

  override async run(isQuoted = false): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView) {
      tellError(translate("messages.noViewport"));
      return true;
    }
    try {
      const json = JSON.stringify(serializeViewState(selectedView.view));
      // Doubling the inner quotes keeps the whole record one quoted argument: `{"a":1}` becomes
      // `"{""a"":1}"`.
      await copyStringToClipboard(isQuoted ? `"${json.replaceAll('"', '""')}"` : json);
      tell(translate("messages.viewCopied"));
    } catch (error) {
      tellError(describeFailure(error));
    }
    return true;
  }

  override async parseAndRun(...args: string[]): Promise<boolean> {
    // Without "q" this passes `undefined`, so the default `false` of `run` applies.
    return this.run(parseArgs(args).getBoolean("q"));
  }
}

/** Shows a view, by the record that "SaveView" copies. */
export class ApplyViewTool extends Tool {
  static override readonly toolId = "ApplyView";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(json?: string): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView || !json) return true;
    try {
      // Parsing happens inside the `try`, so malformed text ends as a message too. The viewport
      // was taken before the wait, so a later change of selection doesn't redirect the view.
      selectedView.changeView(await deserializeViewState(JSON.parse(json), selectedView.varnix));
    } catch (error) {
      tellError(describeFailure(error));
    }
    return true;
  }
}

export class ApplyViewByIdTool extends Tool {
  static override readonly toolId = "ApplyViewById";
  static override readonly minArgs = 1;
  static override readonly maxArgs = 1;

  override async run(viewId: Id64String): Promise<boolean> {
    const { selectedView } = AppServices.viewManager;
    if (!selectedView) return false;
    // Nobody waits for this load: `run` returns true before it ends, and a failed load shows only
    // as a message. The viewport may be gone by then, hence the check of `isDisposed`.
    selectedView.varnix.views.load(viewId).then(
      (view) => selectedView.isDisposed || selectedView.changeView(view),
      (error) => tellError(describeFailure(error)),
    );
    return true;
  }
}
