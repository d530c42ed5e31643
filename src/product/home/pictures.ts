import { useEffect, useState } from "react";
import { CorvaneRequestError } from "#clients/request/CorvaneRequestError.ts";
import { queryVisibleFeatures } from "#frontend/viewport/queryVisibleFeatures.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";

const cacheName = "lumaro:pictures";
/** The width of the pictures that are made here, in pixels. */
const width = 640;
/** Addresses of pictures that are in the page's memory, by model id; `undefined` for a model without one. */
const pictures = new Map<string, Promise<string | undefined>>();

/** Returns the address of a model's picture, as soon as it is there. */
export function usePicture(varnixId: string): string | undefined {
  const [picture, setPicture] = useState<{ readonly varnixId: string; readonly url: string | undefined }>();
  useEffect(() => {
    let isWanted = true;
    const known = pictures.get(varnixId) ?? loadPicture(varnixId);
    pictures.set(varnixId, known);
    void known.then((url) => isWanted && setPicture({ varnixId, url }));
    return () => {
      isWanted = false;
    };
  }, [varnixId]);
  return picture?.varnixId === varnixId ? picture.url : undefined;
}

/** Models of which the service has no picture. */
const unpictured = new Set<string>();

/** Keeps what people see of a model as its picture (thumbnail) at home, if the service has none. */
export async function keepPicture(viewport: ScreenViewport): Promise<void> {
  const { varnixId } = viewport.varnix;
  if (!varnixId || !unpictured.has(varnixId)) return;
  await viewport.waitForSceneCompletion();
  if (viewport.isDisposed || isEmpty(viewport)) return;
  const seen = viewport.readImageToCanvas();
  const picture = new OffscreenCanvas(width, Math.round((width * seen.height) / seen.width));
  picture.getContext("2d")?.drawImage(seen, 0, 0, picture.width, picture.height);
  const image = await picture.convertToBlob({ type: "image/jpeg" });
  await (await caches.open(cacheName)).put(`/pictures/${varnixId}`, new Response(image));
  pictures.set(varnixId, Promise.resolve(URL.createObjectURL(image)));
}

function isEmpty(viewport: ScreenViewport): boolean {
  let isEmpty = true;
  queryVisibleFeatures(viewport, { source: "tiles" }, (features) => {
    isEmpty = features[Symbol.iterator]().next().done === true;
  });
  return isEmpty;
}

/** Asks the service once a session. Without a network, the last picture is shown. */
async function loadPicture(varnixId: string): Promise<string | undefined> {
  const key = `/pictures/${varnixId}`;
  try {
    const bytes = await getCloudClients()?.api.getVarnixThumbnail({ varnixId });
    if (!bytes) return undefined;
    const answer = new Response(bytes);
    await (await caches.open(cacheName)).put(key, answer.clone());
    return URL.createObjectURL(await answer.blob());
  } catch (error) {
    if (error instanceof CorvaneRequestError && error.status === 404) unpictured.add(varnixId);
    // The next time that the tile is shown, there may be a network again.
    else pictures.delete(varnixId);
    const kept = await caches.match(key, { cacheName });
    return kept && URL.createObjectURL(await kept.blob());
  }
}
