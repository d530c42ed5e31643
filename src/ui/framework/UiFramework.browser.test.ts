/*
 * Checks the state that the framework shares: the current model with its number of selected items,
 * and a container of the application that holds the framework's part beside others. The tests work
 * without `initialize`, on state that belongs to the modules, so the connection, the container and
 * the reducers are taken back after each one.
 */
import { afterEach, expect, test, vi } from "vitest";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { createStateContainer } from "#ui/stage/state/createStateContainer.ts";
import { frameworkReducer } from "#ui/stage/state/frameworkReducer.ts";
import { setStateContainer } from "#ui/stage/state/frameworkStore.ts";
import { ReducerRegistry } from "#ui/stage/state/ReducerRegistry.ts";
import { varnixAndViewMapStateToProps, varnixMapStateToProps } from "./mapStateToProps.ts";
import { UiFramework } from "./UiFramework.ts";

afterEach(() => {
  UiFramework.setVarnixConnection(undefined);
  setStateContainer(undefined);
  ReducerRegistry.clearReducers();
});

const openModel = (name: string) =>
  BlankConnection.create({ name, projectExtents: { low: [0, 0, 0], high: [1, 1, 1] } });

test("another model brings its own selection", () => {
  const [first, second] = ["first", "second"].map(openModel);
  // Selected before the model is set, so the count of 2 has to be read on setting it, not just on
  // later changes.
  first.selectionSet.add({ elements: ["0x1", "0x2"] });
  const onChanged = vi.fn();
  const stop = UiFramework.onVarnixConnectionChanged.addListener(onChanged);
  UiFramework.setVarnixConnection(first);
  // Setting the same model again tells no one, which is why the listener has two calls at the end
  // and not three.
  UiFramework.setVarnixConnection(first);
  expect(UiFramework.getNumItemsSelected()).toBe(2);
  UiFramework.setVarnixConnection(second);
  // The first model is no longer current, so its selection mustn't reach the count.
  first.selectionSet.add({ elements: "0x3" });
  expect(UiFramework.getNumItemsSelected()).toBe(0);
  expect(onChanged.mock.calls).toEqual([[first], [second]]);
  stop();
});

test("an app may keep the state, beside its own", () => {
  ReducerRegistry.registerReducer("frameworkState", frameworkReducer);
  const container = createStateContainer();
  setStateContainer(container);
  // Registered after the container was made, and still part of its state. Only "lit" raises the
  // count, here from 0 to 1.
  ReducerRegistry.registerReducer("lamps", (count = 0, { type }) => Number(count) + (type === "lit" ? 1 : 0));
  UiFramework.setNumItemsSelected(3);
  UiFramework.dispatchActionToStore("lit", undefined);
  expect(container.getState()).toMatchObject({ lamps: 1, frameworkState: { sessionState: { numItemsSelected: 3 } } });
  expect(UiFramework.getNumItemsSelected()).toBe(3);

  const model = openModel("first");
  UiFramework.setVarnixConnection(model);
  const props = { varnixConnection: model, varnix: model };
  const getLamps = (state: Readonly<Record<string, unknown>>) => ({ lamps: state.lamps });
  expect(varnixMapStateToProps(getLamps)(container.getState(), {})).toEqual({ ...props, lamps: 1 });
  // Without the framework's part there is no model to pass on. The first function still gives the
  // application's own properties, the second gives none at all.
  expect(varnixMapStateToProps(getLamps)({ lamps: 2 }, {})).toEqual({ lamps: 2 });
  expect(varnixAndViewMapStateToProps()(container.getState(), { own: 4 })).toEqual({ ...props, own: 4 });
  expect(varnixAndViewMapStateToProps(getLamps)({ lamps: 2 }, {})).toEqual({});
});
