/*
 * Times packing and unpacking a million ids against JSON doing the same work, for three briefcase
 * ids, with the ids and both texts made before the timing starts.
 */
import { test } from "vitest";
import { CompressedId64Set } from "./CompressedId64Set.ts";
import { Id64 } from "./Id64.ts";

/** Ids as elements get them: rows of neighbours, with gaps where others were made or deleted. */
function makeIds(briefcaseId: number): string[] {
  const ids: string[] = [];
  for (let i = 0, localId = 0x20000; i < 1_000_000; i++) {
    // 7919 ends in 9, so only every tenth id takes the longer step: 1, 11, 21, 31 and 41 in turn.
    localId += (i * 7919) % 10 === 0 ? 1 + ((i * 31) % 50) : 1;
    ids.push(Id64.fromLocalAndBriefcaseIds(localId, briefcaseId));
  }
  return JSON.parse(JSON.stringify(ids));
}

test.for([0, 1, 0x123])("1,000,000 ids of briefcase %i", async (briefcaseId, { bench }) => {
  const ids = makeIds(briefcaseId);
  const json = JSON.stringify(ids);
  const text = CompressedId64Set.compressArray(ids);

  await bench("pack", () => void CompressedId64Set.compressArray(ids)).run();
  await bench("peer: JSON.stringify", () => void JSON.stringify(ids)).run();
  await bench("unpack", () => countDigits(CompressedId64Set.iterable(text))).run();
  await bench("peer: JSON.parse", () => countDigits(JSON.parse(json))).run();
});

/**
 * The iterable decodes only as it is walked, so unpacking is timed through this loop; parsed JSON
 * takes the same walk to stay comparable.
 */
function countDigits(ids: Iterable<string>): void {
  let count = 0;
  for (const id of ids) count += id.length;
  if (count < 1_000_000) throw new Error("Ids are missing");
}
