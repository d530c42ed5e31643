import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { BackgroundMapSettings } from "#common/display/BackgroundMapSettings.ts";
import type { DisplayStyleJsonProperties } from "#common/display/DisplayStyleSettingsProps.ts";
import { getBaseHeight, moveGround } from "#common/display/moveGround.ts";

/** Keeps the flat ground of saved views where it lies in a model, whose base height was `before`. */
export function moveSavedGround(txn: EditTxn, db: VarnixDb, before: number | undefined): void {
  const after = getBaseHeight(db);
  for (const id of db.queryEntityIds({ from: "FundoCore.DisplayStyle3d" })) {
    const { jsonProperties } = db.elements.getElementProps(id);
    const { styles }: DisplayStyleJsonProperties = jsonProperties ?? {};
    // Without a map, the ground is found when people turn one on.
    if (!styles?.backgroundMap?.groundBias && !styles?.viewflags?.backgroundMap) continue;
    const ground = BackgroundMapSettings.fromPersistentJSON(styles.backgroundMap);
    const moved = moveGround(ground, before, after);
    if (moved.equals(ground)) continue;
    const backgroundMap = moved.toPersistentJSON();
    txn.updateElement({ id, jsonProperties: { ...jsonProperties, styles: { ...styles, backgroundMap } } });
  }
}
