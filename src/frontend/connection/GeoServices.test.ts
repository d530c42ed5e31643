/*
 * Checks conversions between a model's coordinates and the earth, both the results and how many
 * requests they cost. The tests share one backend and one open snapshot, and with it the points
 * that its converters already know, so what one test asks for can spare a later one its request.
 * Requests are counted by spies, which still pass the calls on to the backend.
 */
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { GeoServiceStatus } from "#core/errors/GeoServiceStatus.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { BackendUnderTest } from "#testing/BackendUnderTest.ts";
import { createSurveyedModel } from "#testing/createSurveyedModel.ts";
import { VarnixConnection } from "./VarnixConnection.ts";

const backend = new BackendUnderTest();
let model: VarnixConnection;

beforeAll(async () => {
  await backend.start();
  IpcApp.startup(backend.ipc);
  // The file must exist before the snapshot is opened.
  createSurveyedModel(join(backend.modelFolder, "surveyed.qvf"));
  model = await VarnixConnection.openSnapshot("surveyed.qvf");
});
afterAll(() => backend.dispose());

test("places go by the model's surveyor's system, and beyond it by the model's place on the earth", async () => {
  const points = [
    { x: 0, y: 0, z: 5 },
    { x: 1e7, y: 0, z: 0 },
  ];
  const request = vi.spyOn(model.read, "getGeoCoordinatesFromVarnixCoordinates");
  const [munich, far] = await model.wgs84CartographicFromSpatial(points);
  // The model's own place on the earth, which moves those of the system by less than a metre, is turned by 2°.
  expect([munich.longitudeDegrees, munich.latitudeDegrees]).toEqual([
    expect.closeTo(11.58, 4),
    expect.closeTo(48.14, 4),
  ]);
  // This point lies 10,000 km out, where the surveyor's system no longer applies.
  expect(far).toEqual(model.spatialToCartographicFromEcef(points[1]));
  // Maps ask for the same corners with each frame.
  await Promise.all([model.wgs84CartographicFromSpatial(points), model.wgs84CartographicFromSpatial(points)]);
  // The one request is that of the first call, which asked for both points together; the two later
  // calls found them known. The next conversion has a new point, so the count has to be checked
  // before it.
  expect(request).toHaveBeenCalledTimes(1);

  const { center } = model.projectExtents;
  const [middle] = await model.wgs84CartographicFromSpatial([center]);
  const place = model.spatialToCartographicFromEcef(center);
  expect([middle.longitudeDegrees, middle.latitudeDegrees]).toEqual([
    expect.closeTo(place.longitudeDegrees, 7),
    expect.closeTo(place.latitudeDegrees, 7),
  ]);

  const back = await model.cartographicToSpatialFromGcs(munich);
  expect(back.distance({ x: 0, y: 0, z: 5 })).toBeLessThan(1e-3);
  const sydney = Cartographic.fromDegrees({ longitude: 151, latitude: -33 });
  expect(await model.cartographicToSpatialFromGcs(sydney)).toEqual(model.cartographicToSpatialFromEcef(sydney));
  // The same place as above, but this method rejects instead of falling back to the model's place
  // on the earth.
  await expect(model.toSpatialFromGcs([[151, -33, 0]], { horizontalCRS: { epsg: 4326 } })).rejects.toMatchObject({
    errorNumber: GeoServiceStatus.OutOfUsefulRange,
  });
});

test("places are asked for again once the model lies elsewhere", async () => {
  const point = [{ x: 1, y: 2, z: 3 }];
  const request = vi.spyOn(model.read, "getGeoCoordinatesFromVarnixCoordinates");
  // Spying again on the same method can return the earlier spy with its calls, which would add to
  // the count.
  request.mockClear();
  await model.wgs84CartographicFromSpatial(point);
  // The location is the same as before: the event alone drops the converters, so the same point
  // costs a second request.
  model.onEcefLocationChanged.raiseEvent(model.ecefLocation);
  await model.wgs84CartographicFromSpatial(point);
  expect(request).toHaveBeenCalledTimes(2);
});

test("what is drawn with each frame gets what is known, and the rest later", async () => {
  const converter = model.geoServices.getConverter();
  const places = [[11.6, 48.1, 0]];
  expect(converter?.getCachedVarnixCoordinatesFromGeoCoordinates(places)).toEqual({
    result: [undefined],
    missing: places,
  });
  // Asking again while the answer is pending joins the request under way, so polling sends no more
  // of them.
  await vi.waitUntil(() => !converter?.getCachedVarnixCoordinatesFromGeoCoordinates(places).missing);
});
