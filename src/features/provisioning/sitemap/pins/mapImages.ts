import type { Map as MapControl } from "maplibre-gl";

/** Pictures have more pixels than they need, so that a chosen pin can be larger, and screens can be finer. */
const pixelRatio = 3;

/** Draws the pin of layers that have no picture of their own, or whose picture can't be loaded. */
export function addDefaultPin(control: MapControl, id: string, color: string): void {
  const [width, height] = [24, 32];
  const context = createCanvas(width * pixelRatio, height * pixelRatio);
  context.scale(pixelRatio, pixelRatio);
  context.fillStyle = color;
  context.strokeStyle = "#fff";
  context.fill(new Path2D("M12 31C6 23 1 18 1 12a11 11 0 0 1 22 0c0 6-5 11-11 19z"));
  context.stroke(new Path2D("M12 31C6 23 1 18 1 12a11 11 0 0 1 22 0c0 6-5 11-11 19z"));
  context.fillStyle = "#fff";
  context.fill(new Path2D("M12 8a4 4 0 1 0 0 8a4 4 0 1 0 0-8z"));
  putImage(control, id, context);
}

/** Gives the map a picture with a height in pixels, under an id. The former one stays until the new one is loaded. */
export async function loadMapImage(control: MapControl, id: string, source: Blob, height: number): Promise<void> {
  putImage(control, id, await drawPicture(source, height * pixelRatio));
}

/** Draws a picture with a height in pixels. Whatever an `img` shows will do. */
export async function drawPicture(source: Blob, height: number): Promise<OffscreenCanvasRenderingContext2D> {
  const image = new Image();
  const address = URL.createObjectURL(source);
  try {
    image.src = address;
    await image.decode();
    // An SVG without a size has that of its box's shape, so the ratio is always right.
    const width = Math.round((height * image.naturalWidth) / image.naturalHeight);
    const context = createCanvas(width, height);
    context.drawImage(image, 0, 0, width, height);
    return context;
  } finally {
    URL.revokeObjectURL(address);
  }
}

function createCanvas(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext("2d");
  if (!context) throw new Error("This computer can't draw pictures");
  return context;
}

function putImage(control: MapControl, id: string, context: OffscreenCanvasRenderingContext2D): void {
  const { width, height } = context.canvas;
  const pixels = context.getImageData(0, 0, width, height);
  if (control.hasImage(id)) control.removeImage(id);
  control.addImage(id, pixels, { pixelRatio });
}
