import type { PublicCall, Routes } from "#localServices/createRequestListener.ts";
import { drawMap } from "./drawMap.ts";
import { getTileExtent, readTile } from "./mercatorTiles.ts";
import { sendBytes } from "./sendBytes.ts";

/** Tiles by address: each shows its level, column and row. */
export const tileRoutes: Routes<PublicCall> = {
  /** Names whose pictures a part of the map shows. */
  "GET /maps/tiles/credits": ({ query }) => ({ copyright: `Made-up place, Surveyors ${query.get("zoom")}` }),
  "GET /maps/tiles/{level}/{column}/{row}.png": (call) => {
    const { level, column, row } = readTile(call);
    const picture = drawMap(getTileExtent(level, column, row), { label: `${level}/${column}/${row}` });
    sendBytes(call.response, "image/png", picture);
  },
};
