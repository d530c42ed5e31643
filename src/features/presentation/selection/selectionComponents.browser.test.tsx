/*
 * Renders components in a browser and checks both directions of the sync between the common
 * selection and the views: what is selected reaches the selection set of the connection, and
 * emptying that set clears the selection. The tests share one blank connection and one selection,
 * so each ends by clearing what it selected; otherwise the next would start with it.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { TRANSIENT_ELEMENT_CLASSNAME } from "./transientElements.ts";
import { UnifiedSelectionContextProvider, useUnifiedSelectionContext } from "./UnifiedSelectionContext.tsx";
import { getUnifiedSelectionStorage } from "./unifiedSelection.ts";
import {
  ViewportSelectionHandler,
  ViewportSelectionHandlerContext,
  viewWithUnifiedSelection,
} from "./viewWithUnifiedSelection.tsx";

const createConnection = (name: string) => BlankConnection.create({ name });
let varnix: VarnixConnection;
const transient = { className: TRANSIENT_ELEMENT_CLASSNAME, id: "0xffffff0000000001" };

beforeAll(async () => {
  AppServices.set({ localization: new EmptyLocalization() });
  await Presentation.initialize();
  varnix = createConnection("Blank");
});
afterAll(() => {
  Presentation.terminate();
  AppServices.clear();
});

function Count() {
  // Without a provider the context is `undefined`, so the button reads "outside" and a click adds
  // nothing. An empty selection still shows "0", because `??` replaces only null and undefined.
  const selection = useUnifiedSelectionContext();
  return (
    <button type="button" onClick={() => selection?.addToSelection([{ className: "A.B", id: "0x1" }])}>
      {selection?.getSelection().size ?? "outside"}
    </button>
  );
}

test("components within a selection context follow its level, and the ones above", async () => {
  const screen = await render(
    <>
      <Count />
      <UnifiedSelectionContextProvider varnix={varnix} selectionLevel={1}>
        <Count />
      </UnifiedSelectionContextProvider>
    </>,
  );
  const outside = screen.getByRole("button").first();
  const inside = screen.getByRole("button").last();
  await expect.element(outside).toHaveTextContent("outside");
  await inside.click();
  await expect.element(inside).toHaveTextContent("1");
  // A change at level 0 drops what was selected at level 1, so the count goes from 1 to 0 although
  // an element is now selected above.
  Presentation.selection.replaceSelection("test", varnix, [transient], 0);
  await expect.element(inside).toHaveTextContent("0");
  Presentation.selection.clearSelection("test", varnix);
});

test("a view shows the common selection as long as it is there", async () => {
  const View = viewWithUnifiedSelection(({ varnix: { name } }: { readonly varnix: VarnixConnection }) => name);
  const select = () => Presentation.selection.replaceSelection("test", varnix, [transient]);
  select();
  const screen = await render(<View varnix={varnix} />);
  // Selected before the view was there, so this passes only if the view applies the current
  // selection when it mounts. That happens asynchronously, hence the polling.
  await expect.poll(() => varnix.selectionSet.has(transient.id)).toBe(true);
  varnix.selectionSet.emptyAll();
  expect(Presentation.selection.getSelection(varnix).size).toBe(0);

  // The new connection makes the effect clean up, which releases the only hold on the handler of
  // the first one.
  await screen.rerender(<View varnix={createConnection("Other")} />);
  await expect.element(screen.getByText("Other")).toBeVisible();
  // Added by hand, as no handler brings the selection to this set any more. Without it, `emptyAll`
  // would have nothing to remove and the check below would prove little.
  varnix.selectionSet.add(transient.id);
  select();
  varnix.selectionSet.emptyAll();
  expect(Presentation.selection.getSelection(varnix).size, "nobody follows the first model").toBe(1);
  getUnifiedSelectionStorage().clearStorage({ varnixKey: varnix.key });
});

test("a view leaves a handler alone that it is given", async () => {
  // `using` disposes of the handler when the test function ends, thus after the last check.
  using handler = new ViewportSelectionHandler({ varnix });
  const View = viewWithUnifiedSelection(({ varnix: { name } }: { readonly varnix: VarnixConnection }) => name);
  const screen = await render(
    <ViewportSelectionHandlerContext value={handler}>
      <View varnix={varnix} />
    </ViewportSelectionHandlerContext>,
  );
  // The cleanup of the view must not dispose of a supplied handler. If it did, the selection made
  // next would never reach the selection set.
  await screen.unmount();
  Presentation.selection.replaceSelection("test", varnix, [transient]);
  await expect.poll(() => varnix.selectionSet.has(transient.id)).toBe(true);
  Presentation.selection.clearSelection("test", varnix);
});
