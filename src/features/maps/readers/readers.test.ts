/*
 * Checks that a value of each listed kind survives the way to protobuf bytes and back, and that a
 * response without usable data yields undefined rather than a rejected promise. The value tests
 * need no server, and the response tests hand in ready-made Response objects.
 */
import { BinaryWriter, WireType } from "@bufbuild/protobuf/wire";
import { describe, expect, test } from "vitest";
import { ArcGisFeatureResponse } from "./ArcGisFeatureResponse.ts";
import { Value, type ValueRecord } from "./EsriPbf.ts";

describe("values", () => {
  test.each<[ValueRecord, string]>([
    [{ string_value: "Zoë" }, "string_value"],
    [{ float_value: 1.5 }, "float_value"],
    [{ double_value: 1 / 3 }, "double_value"],
    [{ sint_value: -7 }, "sint_value"],
    [{ uint_value: 4_000_000_000 }, "uint_value"],
    [{ int64_value: -(2 ** 40) }, "int64_value"],
    [{ uint64_value: 2 ** 52 }, "uint64_value"],
    [{ sint64_value: -(2 ** 40) }, "sint64_value"],
    [{ bool_value: false }, "bool_value"],
    [{}, "none"],
  ])("%j comes back", (record, type) => {
    // The kind is compared as well as the content, so a number that comes back under another kind
    // fails. The record with false also shows that a value equal to its type's default still
    // counts as set.
    const value = Value.deserialize(Value.fromObject(record).serialize());
    expect([value.value_type, value.toObject()]).toEqual([type, record]);
  });

  test("the last of several counts, and unknown fields are skipped", () => {
    expect(new Value({ bool_value: true, string_value: "a" }).value_type).toBe("bool_value");
    const writer = new BinaryWriter().tag(1, WireType.LengthDelimited).string("a");
    // Field 12 is the unknown one: its length has to be read to step over it and reach field 9,
    // which comes last and therefore wins over field 1.
    writer.tag(12, WireType.LengthDelimited).string("later").tag(9, WireType.Varint).bool(true);
    expect(Value.deserialize(writer.finish()).toObject()).toEqual({ bool_value: true });
  });
});

test.each([
  ["no content", "pbf", new Response(null, { status: 204 })],
  ["an error", "json", new Response("{}", { status: 404 })],
  ["no bytes", "pbf", new Response("")],
  ["a page in place of bytes", "pbf", new Response("<html>")],
  ["a page in place of JSON", "json", new Response("<html>")],
  ["null", "json", new Response("null")],
  ["a failure with status 200", "json", Response.json({ error: { code: 400 } })],
] as const)("%s is no answer", async (_, format, response) => {
  expect(await new ArcGisFeatureResponse(format, Promise.resolve(response)).getResponseData()).toBeUndefined();
});
