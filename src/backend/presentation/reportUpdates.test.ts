import { expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { findPart, openSample } from "#backend/sample/testing/openSample.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import { PresentationIpcEvents } from "#common/presentation/presentationChannel.ts";
import { PresentationRpcImpl } from "./PresentationRpcImpl.ts";

test("tells the page once after an edit and after an undo, which then gets the new values", async () => {
  const reports: unknown[] = [];
  const ignore = () => () => {};
  const send = (channel: string, report: unknown) => channel === PresentationIpcEvents.Update && reports.push(report);
  pageConnection.open({ send, handle: ignore, addListener: ignore, removeListener: ignore });
  onTestFinished(() => pageConnection.close());

  const db = openSample();
  const id = findPart(db, "Roof");
  const readLabel = async () => {
    const keys = { instanceKeys: [["FundoCore:Element", [id]]], nodeKeys: [] } as const;
    const { result } = await new PresentationRpcImpl().getPagedContent(db.getRpcProps(), {
      rulesetOrId: "ElementProperties",
      keys,
    });
    return result?.items[0].label.displayValue;
  };
  // The first read comes before the edit, because a ruleset is only watched once it has been asked
  // for.
  expect([await readLabel(), reports]).toEqual(["Roof", []]);

  withEditTxn(db, (txn) => txn.updateElement({ id, userLabel: "Top" }));
  const report = { [db.key]: { ElementProperties: { content: "FULL", hierarchy: "FULL" } } };
  // Reading again doesn't add a listener, so the edit gives one report and not two.
  expect([await readLabel(), reports]).toEqual(["Top", [report]]);

  await db.txns.reverseTxns(1);
  expect([await readLabel(), reports]).toEqual(["Roof", [report, report]]);

  const giveUp = () =>
    withEditTxn(db, (txn) => {
      txn.updateElement({ id, userLabel: "Never" });
      throw new Error("given up");
    });
  expect(giveUp).toThrow("given up");
  // The error keeps the edit from being committed, so the label stays and no third report arrives.
  expect([await readLabel(), reports.length]).toEqual(["Roof", 2]);
});
