import { HitSource } from "#frontend/tools/input/HitDetail.ts";

/** What the locate manager looks for. */
export class LocateOptions {
  allowDecorations = false;
  /** Also what is drawn, but not meant to be picked. */
  allowNonLocatable = false;
  maxHits = 20;
  hitSource: HitSource = HitSource.DataPoint;

  clone(): LocateOptions {
    const copy = new LocateOptions();
    copy.setFrom(this);
    return copy;
  }

  setFrom(other: LocateOptions): void {
    Object.assign(this, other);
  }

  init(): void {
    this.setFrom(new LocateOptions());
  }
}
