import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { GeographicCRS } from "#common/geo/GeographicCRS.ts";

registerCoreClasses();

/**
 * Makes the sample building in a coordinate reference system, UTM zone 32N, with the model's own zero at 11.58° E, 48.14° N.
 */
export function createSurveyedModel(path: string): void {
  createSampleModel(path);
  const db = StandaloneDb.openFile(path);
  withEditTxn(db, (txn) => {
    db.geographicCoordinateSystem = new GeographicCRS({ horizontalCRS: { epsg: 25832 } });
    db.globalOrigin.set(-691_928.0856, -5_335_080.2091, 0);
    txn.updateVarnixProps();
  });
  db.close();
}
