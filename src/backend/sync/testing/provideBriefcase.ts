import { afterEach, beforeEach } from "vitest";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { SharedSample } from "./SharedSample.ts";

interface OpenSample {
  shared: SharedSample;
  db: BriefcaseDb;
}

/** Gives each test of a file a shared sample of its own, and Ann's briefcase of it. Both are there once a test has begun. */
export function provideBriefcase(): Readonly<OpenSample> {
  const sample = {} as OpenSample;
  beforeEach(async () => {
    sample.shared = new SharedSample();
    await sample.shared.create();
    sample.db = await sample.shared.openBriefcase("Ann");
  });
  afterEach(() => sample.shared.dispose());
  return sample;
}
