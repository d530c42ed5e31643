/*
 * Checks that an element whose sub-category is marked dontSnap yields no snap, even when a mode is
 * requested, and that the response carries the reason.
 */
import { expect, test } from "vitest";
import { SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { SubCategoryAppearance } from "#common/symbology/SubCategoryAppearance.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { HitDetail, HitSource } from "#frontend/tools/input/HitDetail.ts";
import { LocateResponse, SnapStatus } from "#frontend/tools/input/LocateResponse.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { requestSnap } from "./requestSnap.ts";

test("elements give no points when their sub-category says so", async () => {
  // Without the dontSnap check, a blank connection would lead on to a surface snap, so undefined
  // shows that the check comes first.
  const varnix = BlankConnection.create({ name: "test" });
  varnix.subcategories.add("0x10", "0x11", new SubCategoryAppearance({ dontSnap: true }), true);
  // On this path requestSnap reads only varnix from the viewport, so the cast stub suffices.
  const hit = new HitDetail({
    ...{ sourceId: "0x20", subCategoryId: "0x11", viewport: { varnix } as unknown as ScreenViewport },
    ...{ hitPoint: Point3d.create(), hitSource: HitSource.Ferrix, priority: 0, distXY: 0, distFraction: 0.5 },
  });
  const response = new LocateResponse();
  expect(await requestSnap(hit, [SnapMode.Nearest], 0.2, 1, undefined, response)).toBeUndefined();
  expect(response.snapStatus).toBe(SnapStatus.NotSnappable);
});
