/*
 * Tries out `EditableProperties` on a real briefcase, while a `Colleague` pushes and locks
 * elements of the same sample. One backend, one model and one provider serve all tests, and the
 * provider's selection stays from one test to the next, so each test that reads properties selects
 * first. The helpers follow the way of a person: `select` sets the keys, `find` reads a record of
 * them and `change` saves a value through that record. The first two tests undo their changes; the
 * third leaves one in the model. The last one needs no saving: it raises progress events by hand.
 */
import { readFile } from "node:fs/promises";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { NoopFavoritePropertiesStorage } from "#features/presentation/favorites/FavoritePropertiesStorage.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { Presentation } from "#features/presentation/Presentation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import { isPrimitiveValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { QuantityFormatter } from "#frontend/quantity/QuantityFormatter.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { useLockedElements } from "#product/state/useLockedElements.ts";
import { loadTexts } from "#product/texts.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { Colleague } from "#testing/Colleague.ts";
import { EditableProperties } from "./EditableProperties.ts";
import { showChangeProgress } from "./showChangeProgress.ts";

const backend = new BackendUnderTest();
const colleague = new Colleague();
let model: BriefcaseConnection;
let properties: EditableProperties;

// The order matters: IPC needs the started backend, the colleague works in the backend's cache
// folder, and the briefcase is downloaded from what the colleague has shared. The provider comes
// last, since it needs the open model.
beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  const localization = new EmptyLocalization();
  const notifications = new NotificationManager(localization);
  // The metric formatter is why a thickness of 0.25 is read as "250 mm" below.
  AppServices.set({ localization, notifications, quantityFormatter: new QuantityFormatter("metric") });
  // The product's own texts come from the English locale files, although `localization` is empty.
  // The expected messages, such as "get them first", therefore change with those files.
  await loadTexts("en", async (_language, name) =>
    JSON.parse(await readFile(new URL(`../../../locales/en/${name}.json`, import.meta.url), "utf8")),
  );
  await Presentation.initialize({ favorites: new NoopFavoritePropertiesStorage() });
  await colleague.start(backend.cacheDir);
  model = await BriefcaseConnection.openFile(await backend.methods.downloadBriefcase(await colleague.shareSample()));
  properties = new EditableProperties(model, backend.methods.updateElements);
});
// Goes backwards: the provider stops listening to the model's transactions before the model is
// closed, and the backend ends last, after all that talks to it.
afterAll(async () => {
  properties[Symbol.dispose]();
  await model.close();
  Presentation.terminate();
  AppServices.clear();
  await colleague.end();
  await backend.dispose();
});

async function select(where: string): Promise<readonly Id64String[]> {
  const query = `SELECT EntoInstanceId FROM FundoCore.PhysicalElement WHERE ${where}`;
  const ids = (await model.createQueryReader(query).toArray()).map(([id]) => String(id));
  // A new `KeySet` each time, even for the same elements. `save` notices another selection by
  // comparing the objects, not what they contain.
  properties.keys = new KeySet(ids.map((id) => ({ className: "FundoCore:Element", id })));
  return ids;
}

/**
 * Looks through the records of all categories. If several have the label, the first one is taken;
 * if none has, the test fails with the label's name.
 */
async function find(label: string): Promise<PropertyRecord> {
  const { records } = await properties.getData();
  const found = Object.values(records).flatMap((list) =>
    list.filter(({ property }) => property.displayLabel === label),
  );
  return expectDefined(found[0], `There is no ${label}`);
}

/**
 * The record is read anew, because `save` finds the ids and the name to write in the `target` that
 * `getContent` has put there. The cache is dropped only after a successful save; a refused one
 * throws before that.
 */
async function change(label: string, value: string | number): Promise<void> {
  await properties.save(await find(label), { valueFormat: PropertyValueFormat.Primitive, value });
  properties.invalidateCache({ content: true });
}

test("says that others have sent a newer version, until people have it", async () => {
  await select("UserLabel='Wall 1.5'");
  await colleague.pushLabel("Town hall");
  await expect(change("User label", "Mine")).rejects.toThrow("get them first");
  await model.pullChanges();
  // The same change as before, which now passes because the newer version has been pulled. It is
  // undone at once, so that the wall has its old name again.
  await change("User label", "Mine");
  await model.txns.reverseSingleTxnAsync();
});

test("changes all selected elements in one step, which can be undone", async () => {
  // Drops the cached content first, so that the value is right after an undo too, whether or not
  // the provider has already heard of it.
  const readThickness = async () => {
    properties.invalidateCache({ content: true });
    const { value } = await find("Thickness");
    return isPrimitiveValue(value) && value.displayValue;
  };
  await select("UserLabel IN ('Wall 1.1', 'Wall 1.2')");
  await change("Thickness", 0.25);
  expect(await readThickness()).toBe("250 mm");
  // One step back is enough for both walls, since `save` sends the changes of all ids in a single
  // call: 250 mm becomes 300 mm again.
  await model.txns.reverseSingleTxnAsync();
  expect(await readThickness()).toBe("300 mm");
  expect((await find("Origin")).isReadonly, "which elements keep elsewhere").toBe(true);
});

test("says who is changing an element", async () => {
  await select("UserLabel='Wall 1.3'");
  const release = await colleague.lock();
  await expect(change("User label", "Mine")).rejects.toThrow(/being changed by .*Colleague/);
  // With a single element selected, the name is the label of the selection; names are read from
  // the model only for several.
  const [locked] = useLockedElements.getState().elements;
  expect(locked).toMatchObject({ name: "Wall 1.3", holders: expect.stringContaining("Colleague") });
  expect(locked.briefcaseIds).toHaveLength(1);
  const label = await find("User label");
  const outputMessage = vi.spyOn(AppServices.notifications, "outputMessage");
  const saving = properties.save(label, { valueFormat: PropertyValueFormat.Primitive, value: "Mine" });
  // No `await` may come between this line and the one before. `save` notes the keys before it
  // first waits, so the selection changes while it is under way, and its failure must then be told
  // as a message too.
  properties.keys = new KeySet();
  await expect(saving).rejects.toThrow();
  const told = { briefMessage: expect.stringContaining("Wall 1.3"), detailedMessage: expect.stringContaining("Coll") };
  expect(outputMessage, "where the field has gone that says it").toHaveBeenCalledWith(expect.objectContaining(told));
  await release();
  // Only one of the two walls selected next is locked, so the failure has to name Wall 1.2 and not
  // Wall 1.1.
  const releaseWall = await colleague.lock((await select("UserLabel='Wall 1.2'"))[0]);
  await select("UserLabel IN ('Wall 1.1', 'Wall 1.2')");
  await expect(change("Thickness", 0.25), "of several").rejects.toThrow(/Colleague.* is changing Wall 1\.2\./);
  await releaseWall();
  // People may select something else before they have ended.
  await select("UserLabel='Wall 1.4'");
  // `label` was read while Wall 1.3 was selected, and its target still holds that wall's id. So
  // Wall 1.3 becomes "Mine" while Wall 1.4, now selected, keeps its name. This isn't undone: a
  // test added below finds no Wall 1.3.
  await properties.save(label, { valueFormat: PropertyValueFormat.Primitive, value: "Mine" });
  expect((await properties.getData()).label.property.displayLabel).toBe("Wall 1.4");
  await select("UserLabel='Mine'");
  expect((await properties.getData()).label.property.displayLabel).toBe("Mine");
});

// An event without an argument ends a change. The first change shows 1 of 4, so 25 %, and ends by
// itself; ending the message afterwards must cancel nothing. The second shows 25 and 50 % and is
// cancelled by ending its message, which passes on the model's key once. The 3 of 4 that still
// arrives isn't shown, hence 25, 25, 50.
test("people see how far a long change is, and can cancel it", () => {
  const { notifications } = AppServices;
  const shown = vi.spyOn(notifications, "outputActivityMessage");
  const cancelled: string[] = [];
  showChangeProgress(model, async (key) => void cancelled.push(key));
  const { onChangeProgress } = model.txns;
  onChangeProgress.raiseEvent({ loaded: 1, total: 4 });
  onChangeProgress.raiseEvent();
  expect([notifications.endActivityMessage(false), cancelled], "it is over").toEqual([false, []]);
  onChangeProgress.raiseEvent({ loaded: 1, total: 4 });
  onChangeProgress.raiseEvent({ loaded: 2, total: 4 });
  notifications.endActivityMessage(false);
  onChangeProgress.raiseEvent({ loaded: 3, total: 4 });
  onChangeProgress.raiseEvent();
  expect(cancelled).toEqual([model.key]);
  expect(shown.mock.calls).toEqual([25, 25, 50].map((percentage) => ["Changing the model", percentage]));
});
