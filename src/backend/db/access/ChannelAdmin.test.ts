/*
 * Exercises the channel rules on a sample model: which writes are refused, how roots are made, and
 * how an upgrade runs or fails. Each test calls `openSample` for itself; `hostState` is shared
 * between them, so the test that changes it resets it afterwards.
 */
import { expect, onTestFinished, test } from "vitest";
import { openSample } from "#backend/sample/testing/openSample.ts";
import { hostState } from "#backend/state/hostState.ts";
import { Code } from "#common/element/Code.ts";

const link = { classFullName: "FundoCore:UrlLink", code: { spec: "0x1", scope: "0x1" } };

test("channels keep others from writing below their root", () => {
  const db = openSample();
  const { channels, implicitTxn } = db;
  const subject = channels.insertChannelSubject({ subjectName: "Roads", channelKey: "roads" });
  const partition = { ...link, classFullName: "FundoCore:DocumentPartition" };
  const id = implicitTxn.insertElement({ ...partition, parent: { id: subject }, model: "0x1" });
  const model = implicitTxn.insertModel({ classFullName: "FundoCore:DocumentListModel", modeledElement: { id } });
  // The walk climbs from the model's id, which is also its partition's, to the parent subject,
  // whose aspect names roads. From 0x1 no root is met, which leaves shared.
  expect([channels.getChannelKey(model), channels.getChannelKey("0x1")]).toEqual(["roads", "shared"]);
  expect([channels.queryChannelRoot("roads"), channels.queryChannelRoot("none")]).toEqual([subject, undefined]);
  const insertBelow = () => implicitTxn.insertElement({ ...link, model });
  expect(insertBelow).toThrow("Channel roads is not allowed");
  expect(() => implicitTxn.insertElement({ ...link, model: "0xfffff" })).toThrow("There is no model 0xfffff");
  // The refusal above is already cached, but indirect mode is checked before the cache of denied
  // models, so the same write passes.
  db.txns.withIndirectTxnMode(insertBelow);
  expect(() => channels.makeChannelRoot({ elementId: id, channelKey: "more" })).toThrow("may not nest");
  const elementCount = () => db.queryEntityIds({ from: "FundoCore.Element" }).size;
  const count = elementCount();
  expect(() => channels.insertChannelSubject({ subjectName: "More", channelKey: "roads" })).toThrow("already exist");
  const nested = { subjectName: "More", channelKey: "more", parentSubjectId: subject };
  expect(() => channels.insertChannelSubject(nested)).toThrow("may not nest");
  // Both refusals come before `insertElement`, so no subject without a channel stays behind.
  expect(elementCount()).toBe(count);
  // Allowing a channel also clears the cached verdicts; otherwise the model would still count as
  // denied.
  channels.addAllowedChannel("roads");
  insertBelow();

  // What was open to all until now belongs to the new channel at once.
  const other = implicitTxn.insertElement({ ...partition, code: Code.createEmpty(), model: "0x1" });
  implicitTxn.insertModel({ classFullName: "FundoCore:DocumentListModel", modeledElement: { id: other } });
  const insertInOther = () => implicitTxn.insertElement({ ...link, model: other });
  // This write caches the model as allowed. The next one fails only because `makeChannelRoot`
  // clears that cache.
  insertInOther();
  channels.makeChannelRoot({ elementId: other, channelKey: "rails" });
  expect(insertInOther).toThrow("Channel rails is not allowed");
});

test("the host can ask applications to name all channels that they write to", () => {
  // The `ChannelAdmin` constructor reads this flag, so it is set before the sample is opened.
  hostState.configuration = { allowSharedChannel: false };
  onTestFinished(() => {
    hostState.configuration = undefined;
  });
  const { implicitTxn } = openSample();
  expect(() => implicitTxn.insertElement({ ...link, model: "0x1" })).toThrow("Channel shared is not allowed");
});

test("an application brings its channel up to date", async () => {
  const db = openSample();
  const asked: unknown[] = [];
  const upgrade = (channelKey: string, fromVersion: string, callback = async (args: object) => void asked.push(args)) =>
    db.channels.upgradeChannel({ channelKey, fromVersion, toVersion: "1.10.0", callback }, db, "data");
  // Versions compare by number: 1.9.0 is below 1.10.0, though as plain strings it would sort after
  // it and be refused.
  await upgrade("shared", "1.9.0");
  const versions = { fromVersion: "1.9.0", toVersion: "1.10.0" };
  expect(asked).toEqual([{ varnix: db, channelKey: "shared", ...versions, data: "data" }]);
  db.channels.addAllowedChannel("roads");
  const fail = () => Promise.reject(new Error("no road"));
  // The cases follow the order of the checks: key not allowed, version not newer, no root, then a
  // callback that rejects.
  for (const [attempt, message] of [
    [upgrade("rails", "1.0.0"), "Channel rails is not allowed"],
    [upgrade("roads", "1.10.0"), "Upgrading channel roads from 1.10.0 to 1.10.0 is not allowed"],
    [upgrade("roads", "1.0.0"), "Channel roads not found"],
    [upgrade("shared", "1.0.0", fail), "Channel shared upgrade failed: no road"],
  ] as const)
    await expect(attempt).rejects.toThrow(message);
  // Still one entry, from the first upgrade: the refused ones never reach their callback.
  expect(asked).toHaveLength(1);
});
