import { afterAll, beforeAll, expect, test } from "vitest";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { VarnixReadRpcInterface } from "#common/rpc/model/VarnixReadRpcInterface.ts";
import { BackendUnderTest } from "./testing/BackendUnderTest.ts";

const backend = new BackendUnderTest();
beforeAll(() => backend.start(), 30_000);
afterAll(() => backend.dispose());

test("x", async () => {
  const model = await backend.app.openSnapshot(sampleModelName);
  console.log(model);
  const read = VarnixReadRpcInterface.getClient();
  console.log(await read.getElementProps(model, ["0x1"]), await read.queryModelProps(model, {}));
  console.log(await read.getAllCodeSpecs(model));
  console.log(await read.getClassHierarchy(model, "SampleBuilding:Wall"));
  console.log(await backend.end(), backend.logRecords);
});
