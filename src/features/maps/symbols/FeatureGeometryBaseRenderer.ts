/** Takes positions of a response to pixels: each by its own factor and offset. */
export interface PixelTransform {
  readonly scaleX: number;
  readonly scaleY: number;
  readonly x: number;
  readonly y: number;
}

/** Walks the geometry of features, and says to a subclass what to draw where, in pixels. */
export abstract class FeatureGeometryBaseRenderer {
  /** For the positions of the response that is being read. */
  transform: PixelTransform;

  constructor(transform: PixelTransform) {
    this.transform = transform;
  }

  protected abstract beginPath(): void;
  protected abstract moveTo(x: number, y: number): void;
  protected abstract lineTo(x: number, y: number): void;
  protected abstract closePath(): void;
  protected abstract fill(): Promise<void>;
  protected abstract stroke(): Promise<void>;
  protected abstract drawPoint(x: number, y: number): Promise<void>;
  protected abstract finishPoints(): Promise<void>;

  /**
   * Draws the lines or rings of one feature.
   * @param lengths How many positions each one has.
   * @param coordinates All positions, one after another.
   * @param stride How many numbers a position has. The first two count.
   * @param isRelative Whether each position is given by its difference to the one before, except for the first of a line.
   */
  async renderPath(
    lengths: ArrayLike<number>,
    coordinates: ArrayLike<number>,
    isFilled: boolean,
    stride: number,
    isRelative: boolean,
  ): Promise<void> {
    const { scaleX, scaleY, x: offsetX, y: offsetY } = this.transform;
    this.beginPath();
    let index = 0;
    for (let part = 0; part < lengths.length; part++) {
      let x = 0;
      let y = 0;
      // A length may lie.
      const end = Math.min(index + lengths[part] * stride, coordinates.length - stride + 1);
      for (let first = true; index < end; index += stride, first = false) {
        x = isRelative ? x + coordinates[index] : coordinates[index];
        y = isRelative ? y + coordinates[index + 1] : coordinates[index + 1];
        if (first) this.moveTo(x * scaleX + offsetX, y * scaleY + offsetY);
        else this.lineTo(x * scaleX + offsetX, y * scaleY + offsetY);
      }
      if (isFilled) this.closePath();
    }
    if (isFilled) await this.fill();
    await this.stroke();
  }

  /** Draws the points of one feature. */
  async renderPoints(coordinates: ArrayLike<number>, stride: number, isRelative: boolean): Promise<void> {
    const { scaleX, scaleY, x: offsetX, y: offsetY } = this.transform;
    let x = 0;
    let y = 0;
    for (let i = 0; i + 1 < coordinates.length; i += stride) {
      x = isRelative ? x + coordinates[i] : coordinates[i];
      y = isRelative ? y + coordinates[i + 1] : coordinates[i + 1];
      await this.drawPoint(x * scaleX + offsetX, y * scaleY + offsetY);
    }
    await this.finishPoints();
  }
}
