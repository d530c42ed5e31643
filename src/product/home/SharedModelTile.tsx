/*
 * Draws the tile of one shared model from three sources: its record from the service, the copies
 * on this computer and the downloads. The id of the record is the key into the other two, so that
 * the tile follows a download or a new copy by itself. In the status a download comes before
 * everything else, then the copy, then the network. Opening and retrying are the same function,
 * which the tile withholds while a download goes on without a failure.
 */
import type { ReactNode } from "react";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import { openSharedModel } from "#product/models/openSharedModel.ts";
import { type ModelDownload, useDownloads } from "#product/models/useDownloads.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { prepareWorkspace } from "#product/viewer/showWorkspace.ts";
import { formatBytes } from "#ui/kit/foundation/formatBytes.ts";
import { Anchor, VisuallyHidden } from "#ui/kit/frame/Text.tsx";
import { SvgCloseSmall } from "#ui/kit/icons/icons.tsx";
import { IconButton } from "#ui/kit/input/Button.tsx";
import { ProgressBar } from "#ui/kit/progress/ProgressBar.tsx";
import { FavoriteButton } from "./FavoriteButton.tsx";
import { addToRecents } from "./favorites.ts";
import { formatTime } from "./formatTime.ts";
import { SvgAlert, SvgCloud, SvgDownload, SvgHere, SvgOffline, SvgSend } from "./icons.tsx";
import { ModelMenu } from "./ModelMenu.tsx";
import { ModelTile } from "./ModelTile.tsx";
import { usePicture } from "./pictures.ts";
import { text } from "./texts.ts";

/** A shared model: who has changed it, and where it is. */
export function SharedModelTile({ varnix }: { readonly varnix: VarnixRecord }) {
  const { id, name, description } = varnix;
  // Undefined when nothing is under way. An entry with a failure leaves the tile open to clicks
  // and adds a link to retry.
  const download = useDownloads((downloads) => downloads[id]);
  const isHere = useLocalModels(({ copies }) => copies.has(id));
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  // prepareWorkspace is called before the first await, still within the click. When
  // openSharedModel gives a falsy result, the workspace isn't shown and the model isn't noted as
  // recent.
  const open = async () => {
    const showWorkspace = prepareWorkspace();
    if (!(await openSharedModel(varnix))) return;
    // It may have been open already.
    showWorkspace();
    addToRecents("varnixs", id);
  };
  return (
    <ModelTile
      id={id}
      name={name}
      title={description ?? undefined}
      description={useLastChange(varnix)}
      picture={usePicture(id)}
      status={<Status varnix={varnix} download={download} />}
      isAway={isOffline && !isHere}
      mark={
        <>
          <ModelMenu varnix={varnix} />
          <FavoriteButton kind="varnixs" id={id} name={name} />
        </>
      }
      action={download && <DownloadAction download={download} onRetry={open} />}
      onOpen={download && download.failure === undefined ? undefined : open}
    />
  );
}

/**
 * Builds the text key from two parts: a model changed after it was made, by somebody else, gives
 * "changedBy"; an untouched one without a known person gives "made". Without any time there is no
 * text.
 */
function useLastChange({ createdDateTime, lastChangedDateTime, lastChangedBy }: VarnixRecord): string {
  const ownName = useAppState(({ user }) => user?.displayName);
  const time = lastChangedDateTime || createdDateTime;
  if (!time) return "";
  const isChanged = lastChangedDateTime !== undefined && lastChangedDateTime !== createdDateTime;
  // Undefined is ruled out first, or an unknown person would equal an unknown own name and count
  // as "you".
  const who = lastChangedBy === undefined ? "" : lastChangedBy === ownName ? "ByYou" : "By";
  return text(`${isChanged ? "changed" : "made"}${who}`, { time: formatTime(time), name: lastChangedBy });
}

interface StatusProps {
  readonly varnix: VarnixRecord;
  readonly download: ModelDownload | undefined;
}

function Status({ varnix: { id, size, latestChangesetIndex }, download }: StatusProps) {
  const copy = useLocalModels(({ copies }) => copies.get(id));
  const isOffline = useConnectivityStatus(({ isOnline }) => isOnline === false);
  if (download) return <DownloadStatus {...download} />;
  if (!copy) {
    if (isOffline) return <Fact icon={<SvgOffline />}>{text("status.away")}</Fact>;
    const bytes = size === undefined ? undefined : formatBytes(size);
    return <Fact icon={<SvgCloud />}>{bytes ? text("status.size", { size: bytes }) : text("status.cloud")}</Fact>;
  }
  // A copy at changeset 5 of a model at 8 is 3 behind. Offline nothing counts as newer, and
  // neither does a record that lags behind the copy: 5 - 6 gives -1.
  const newer = isOffline || latestChangesetIndex === undefined ? 0 : latestChangesetIndex - copy.changesetIndex;
  const { changedElementCount: changed } = copy;
  if (newer <= 0 && changed === 0)
    return <Fact icon={<SvgHere fill="var(--dxu-positive)" />}>{text("status.here")}</Fact>;
  return (
    <>
      {changed > 0 && (
        <Fact icon={<SvgSend fill="var(--dxu-warning)" />}>{text("status.toSend", { count: changed })}</Fact>
      )}
      {newer > 0 && (
        <Fact icon={<SvgDownload fill="var(--dxu-accent)" />}>{text("status.newer", { count: newer })}</Fact>
      )}
    </>
  );
}

function Fact({ icon, children }: { readonly icon: ReactNode; readonly children: ReactNode }) {
  return (
    <span className="fact">
      {icon}
      <span>{children}</span>
    </span>
  );
}

function DownloadStatus({ progress, failure, isRemoval }: ModelDownload) {
  if (isRemoval) return <Fact icon={null}>{text("status.removing")}</Fact>;
  // Without progress both are 0, which reads as opening below or, with a failure, as failed rather
  // than stopped.
  const { loaded = 0, total = 0 } = progress ?? {};
  if (failure !== undefined) {
    const isUnfinished = loaded < total;
    const sizes = { loaded: formatBytes(loaded), total: formatBytes(total) };
    return (
      <span title={failure} className="fact">
        <SvgAlert fill="var(--dxu-negative)" />
        <span>{isUnfinished ? text("status.stopped", sizes) : text("status.failed", { reason: failure })}</span>
      </span>
    );
  }
  // Past this line total is greater than loaded, so the division is never by 0 and the percentage
  // stays below 100.
  if (total === 0 || loaded >= total) return <Fact icon={null}>{text("status.opening")}</Fact>;
  // Rounded down for the text: 338 of 340 MB is 99.4, shown as 99.
  const percent = (100 * loaded) / total;
  return (
    <span className="fact download">
      <ProgressBar tone="accent" size="small" value={percent} aria-label={text("status.downloading")} />
      <span>{text("status.percent", { value: Math.floor(percent), total: formatBytes(total) })}</span>
    </span>
  );
}

interface DownloadActionProps {
  readonly download: ModelDownload;
  readonly onRetry: () => void;
}

function DownloadAction({ download: { failure, onCancel }, onRetry }: DownloadActionProps) {
  // The hidden alert tells screen readers the reason, which an unfinished download otherwise has
  // only as a tooltip.
  if (failure !== undefined)
    return (
      <>
        <VisuallyHidden role="alert">{failure}</VisuallyHidden>
        <Anchor onClick={onRetry}>{text("retry")}</Anchor>
      </>
    );
  // Without onCancel the download can't be stopped from here, and nothing is drawn.
  return (
    onCancel && (
      <IconButton styleType="borderless" size="small" label={text("cancelDownload")} onClick={onCancel}>
        <SvgCloseSmall />
      </IconButton>
    )
  );
}
