import { ViewRect } from "#frontend/services/ViewRect.ts";

/** Between two labels, in pixels. */
const gap = 2;
/** In heights of a label, the nearest free place first. */
const steps = [0, 1, -1, 2, -2, 3, -3];

/** Where the labels of each frame are, by its context. */
const placesOfFrames = new WeakMap<object, ViewRect[]>();

/** Returns how far down a label has to move, in pixels, to leave those in sight that the frame has already. */
export function keepApart(frame: object, { left, top, right, bottom }: ViewRect): number {
  const places = placesOfFrames.get(frame) ?? [];
  placesOfFrames.set(frame, places);
  const moveBy = (offset: number) => new ViewRect(left, top + offset, right, bottom + offset);
  const offsets = steps.map((step) => step * (bottom - top + gap));
  const free = offsets.find((offset) => !places.some((place) => place.overlaps(moveBy(offset)))) ?? 0;
  places.push(moveBy(free));
  return free;
}
