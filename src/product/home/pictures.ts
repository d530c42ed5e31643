import { useEffect, useState } from "react";
import { CorvaneRequestError } from "#clients/request/CorvaneRequestError.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";

const cacheName = "lumaro:pictures";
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
    if (error instanceof CorvaneRequestError && error.status === 404) return undefined;
    // The next time that the tile is shown, there may be a network again.
    pictures.delete(varnixId);
    const kept = await caches.match(key, { cacheName });
    return kept && URL.createObjectURL(await kept.blob());
  }
}
