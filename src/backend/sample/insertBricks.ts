import { crc32, deflateSync } from "node:zlib";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { Code } from "#common/element/Code.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { ImageSourceFormat } from "#common/render/ImageSourceFormat.ts";
import type { VxtlMaterialProps } from "#common/tile/VxtlDocumentProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { guidOf } from "./guidOf.ts";

/** In pixels. It shows half a metre: two bricks side by side, six on top of each other. */
const size = 128;
const [brickLength, course] = [size / 2, size / 6];
const jointWidth = 2.4;
const jointColor = [224, 215, 203];
const brickColor = [203, 172, 146];

/** Inserts the material of brick walls with its picture, and returns its id. */
export function insertBricks(txn: EditTxn, model: Id64String): Id64String {
  const getProps = (codeSpec: FundoCodeSpec, name: string) => {
    const spec = txn.varnix.codeSpecs.getByName(codeSpec).id;
    return { model, code: new Code({ spec, scope: model, value: name }), federationGuid: guidOf(name) };
  };
  const texture = txn.insertElement({
    classFullName: "FundoCore:Texture",
    ...getProps(FundoCodeSpec.texture, "Bricks"),
    format: ImageSourceFormat.Png,
    data: paintBricks(),
  });
  const renderMaterial: VxtlMaterialProps = { Map: { Pattern: { TextureId: texture, size: [0.5, 0.5] } } };
  return txn.insertElement({
    classFullName: "FundoCore:RenderMaterial",
    ...getProps(FundoCodeSpec.renderMaterial, "Brick wall"),
    jsonProperties: { materialAssets: { renderMaterial } },
  });
}

/** Returns a picture that goes on at all sides, as PNG. */
function paintBricks(): Uint8Array {
  // Each row begins with the number of its filter: 0 for none.
  const stride = 1 + 3 * size;
  const rows = new Uint8Array(stride * size);
  for (let y = 0; y < size; y++) {
    const row = Math.floor(y / course);
    for (let x = 0; x < size; x++) {
      const along = (x + (row % 2) * (brickLength / 2)) % size;
      const isJoint = y % course < jointWidth || along % brickLength < jointWidth;
      // No brick is like its neighbours.
      const shade = ((row * 7 + Math.floor(along / brickLength) * 5) % 9) - 4;
      const color = isJoint ? jointColor : brickColor.map((value) => value + 2 * shade);
      rows.set(color, y * stride + 1 + 3 * x);
    }
  }
  const header = new DataView(new ArrayBuffer(13));
  header.setUint32(0, size);
  header.setUint32(4, size);
  // Eight bits each of red, green and blue.
  header.setUint8(8, 8);
  header.setUint8(9, 2);
  const signature = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];
  return Uint8Array.from([
    ...signature,
    ...toChunk("IHDR", new Uint8Array(header.buffer)),
    ...toChunk("IDAT", deflateSync(rows)),
    ...toChunk("IEND", new Uint8Array()),
  ]);
}

/** A part of a PNG: its length, type, data and checksum. */
function toChunk(type: string, data: Uint8Array): Uint8Array {
  const chunk = new Uint8Array(12 + data.length);
  const view = new DataView(chunk.buffer);
  view.setUint32(0, data.length);
  chunk.set(new TextEncoder().encode(type), 4);
  chunk.set(data, 8);
  view.setUint32(8 + data.length, crc32(chunk.subarray(4, 8 + data.length)));
  return chunk;
}
