import { readFileSync } from "node:fs";
import { findPackageJSON } from "node:module";
import { dirname, join } from "node:path";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";

/** Gives a file of the sample the picture that the page shows of it. It goes with every copy. */
export function saveSamplePicture(path: string): void {
  // The same whether this runs from its sources, bundled or packaged.
  const folder = join(dirname(findPackageJSON(import.meta.url) ?? ""), "src", "product", "public", "images");
  const image = readFileSync(join(folder, "SampleBuilding.jpg"));
  const db = StandaloneDb.openFile(path);
  try {
    db.views.saveThumbnail(db.views.getDefaultViewId(), { format: "jpeg", width: 640, height: 400, image });
  } finally {
    db.close();
  }
}
