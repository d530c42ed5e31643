import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileUser } from "./TileUser.ts";

/** Records when a tile was last used, and by way of the tile administrator who uses it now. */
export class TileUsageMarker {
  private timePoint = QoTimePoint.now();

  /** Whether the tile was last used before the time given. */
  isTimestampExpired(olderThan: QoTimePoint): boolean {
    return this.timePoint.before(olderThan);
  }

  getIsTileInUse(): boolean {
    return AppServices.tileAdmin.isTileInUse(this);
  }

  /** Whether nobody uses the tile now, and nobody has since the time given. */
  isExpired(olderThan: QoTimePoint): boolean {
    return this.isTimestampExpired(olderThan) && !this.getIsTileInUse();
  }

  mark(user: TileUser, time: QoTimePoint): void {
    this.timePoint = time;
    AppServices.tileAdmin.markTileUsed(this, user);
  }
}
