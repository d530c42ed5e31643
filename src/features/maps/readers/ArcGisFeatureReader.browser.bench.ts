/*
 * Compares drawing encoded features through the reader and renderer with drawing the same outlines
 * by plain canvas calls. The areas are computed and encoded once, outside the measured part. Each
 * side has a canvas of its own and ends a round by reading a pixel back, so that the drawing is
 * part of the time.
 */
import { BinaryWriter, WireType } from "@bufbuild/protobuf/wire";
import { test } from "vitest";
import { ArcGisSimpleSymbologyRenderer } from "#features/maps/symbols/ArcGisSymbologyRenderer.ts";
import { EsriSFS } from "#features/maps/symbols/EsriSymbol.ts";
import { FeatureCanvasRenderer } from "#features/maps/symbols/FeatureCanvasRenderer.ts";
import { ArcGisPbfFeatureReader } from "./ArcGisFeatureReader.ts";
import { FeatureCollectionPBuffer } from "./EsriPbf.ts";

// Both draw 200 areas of 60 corners on a tile. Ours reads them from the bytes of a server's answer first.

const asIs = { scaleX: 1, scaleY: 1, x: 0, y: 0 };
const outline = { type: "esriSLS", style: "esriSLSSolid", color: [60, 60, 60, 255], width: 1 };
/**
 * The alpha of 160 out of 255 is about 0.63, the opacity that the plain canvas fills with.
 */
const symbol = EsriSFS.fromJSON({ type: "esriSFS", style: "esriSFSSolid", color: [120, 180, 90, 160], outline });
const areas = Array.from({ length: 200 }, (_, i) =>
  Array.from({ length: 60 }, (_, k) => {
    // The radius goes 6, 7, 8 and starts over, which makes the outline jagged.
    const [radius, angle] = [6 + (k % 3), (k / 60) * 2 * Math.PI];
    // Spreads the centres over the tile without randomness: area 3 lies at 111, 23, since 273 %
    // 250 is 23.
    const [x, y] = [(i * 37) % 250, (i * 91) % 250];
    return [Math.round(x + radius * Math.cos(angle)), Math.round(y + radius * Math.sin(angle))] as const;
  }),
);
const bytes = writeAreas();

test("200 areas on a tile", async ({ bench }) => {
  const [ours, bare] = [0, 1].map(() => new OffscreenCanvas(256, 256).getContext("2d", { willReadFrequently: true }));
  if (!ours || !bare) return;
  // Reading pixels makes the canvas finish what it has queued.
  const waitFor = (context: OffscreenCanvasRenderingContext2D) => context.getImageData(0, 0, 1, 1);
  await bench("ArcGisPbfFeatureReader", async () => {
    const renderer = new FeatureCanvasRenderer(ours, new ArcGisSimpleSymbologyRenderer(symbol), asIs);
    // Decoding happens in every round, so its cost is included.
    await new ArcGisPbfFeatureReader().render(FeatureCollectionPBuffer.deserialize(bytes), renderer, asIs);
    waitFor(ours);
  }).run();
  await bench("peer: canvas", async () => {
    for (const area of areas) {
      bare.fillStyle = "rgba(120, 180, 90, 0.63)";
      bare.strokeStyle = "rgb(60, 60, 60)";
      bare.beginPath();
      for (const [i, [x, y]] of area.entries())
        if (i === 0) bare.moveTo(x, y);
        else bare.lineTo(x, y);
      bare.closePath();
      bare.fill("evenodd");
      bare.stroke();
    }
    waitFor(bare);
  }).run();
});

function writeAreas(): Uint8Array {
  const writer = new BinaryWriter();
  // Writes a nested message: fork starts a buffer, and join puts its length before the content.
  const write = (field: number, content: () => void) => {
    writer.tag(field, WireType.LengthDelimited).fork();
    content();
    writer.join();
  };
  write(2, () =>
    write(1, () => {
      writer.tag(7, WireType.Varint).int32(3);
      for (const area of areas)
        write(15, () =>
          write(2, () => {
            write(2, () => writer.uint32(area.length));
            write(3, () => {
              for (const [i, [x, y]] of area.entries()) {
                // Corners are stored as steps from the one before, the first from 0, 0. Area 0
                // begins with 6, 0 and 7, 1, written as 6, 0, 1, 1.
                const [lastX, lastY] = i === 0 ? [0, 0] : area[i - 1];
                writer.sint64(x - lastX).sint64(y - lastY);
              }
            });
          }),
        );
    }),
  );
  return writer.finish();
}
