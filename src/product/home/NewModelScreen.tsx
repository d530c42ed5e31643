/*
 * Takes the name, description, coordinate system and extent of a new model and creates it in the
 * chosen project. The fields and the map write to one draft store, found by user and project, and
 * the screen redraws from it. Places flow to the map from a found address, the project's site or
 * an earlier draft, while moving the map only writes a range to the draft. A submit checks the
 * draft and sends it; success drops the draft before the caller hears of it, and failure keeps it
 * for another try.
 */
import { type FormEvent, useId, useMemo, useState } from "react";
import { useStore } from "zustand";
import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import type { Daxel } from "#clients/projects/DaxelRecord.ts";
import type { CoordinateDto } from "#clients/site/siteRecords.ts";
import { CoordinateSystemField } from "#features/provisioning/form/CoordinateSystemField.tsx";
import { ProvisioningContext, useDaxel, useProjectBoundary } from "#features/provisioning/queries/useQueries.ts";
import { ExtentMap } from "#features/provisioning/sitemap/ExtentMap.tsx";
import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { createEmptyVarnix } from "#product/models/create/createEmptyVarnix.ts";
import {
  type CreateVarnixErrorKey,
  type CreateVarnixErrors,
  type CreateVarnixState,
  computeErrors,
} from "#product/models/create/createVarnixStore.ts";
import type { AddressLocation } from "#product/models/create/places/addressSearch.ts";
import { ValidationError } from "#product/models/updateVarnix.ts";
import { VARNIX_DESCRIPTION_MAX_LENGTH } from "#product/models/VARNIX_DESCRIPTION_MAX_LENGTH.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { findDraft, useDraftState } from "#product/state/useDraftState.ts";
import { Alert } from "#ui/kit/frame/Alert.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { Textarea, TextInput } from "#ui/kit/input/Input.tsx";
import { InputGrid, Label } from "#ui/kit/input/InputGrid.tsx";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";
import { AddressSearch } from "./AddressSearch.tsx";
import { getProvisioningServices } from "./provisioningServices.ts";
import { text } from "./texts.ts";
import "./NewModelScreen.css";

export interface NewModelScreenProps {
  /**
   * Runs after the service has made the model and the draft has been reset.
   */
  readonly onCreated: (varnix: VarnixRecord) => void;
  /**
   * Called when people cancel, after the draft has been reset.
   */
  readonly onClose: () => void;
}

/** Lets people name a new model of the chosen project, and say on a map where it lies. */
export function NewModelScreen(props: NewModelScreenProps) {
  const daxel = useAppState((state) => state.daxel);
  // The function itself is the initial state, so it runs once and the context value stays the same
  // object through later renders.
  const [services] = useState(getProvisioningServices);
  return (
    daxel && (
      <ProvisioningContext value={services}>
        <CreateVarnix key={daxel.daxelId} daxel={daxel} {...props} />
      </ProvisioningContext>
    )
  );
}

/**
 * The key on the project's id mounts this anew for each project. That matters because the store,
 * the first places and the flags below are fixed or kept in state, and would otherwise carry over
 * from the project before.
 */
function CreateVarnix({ daxel, onCreated, onClose }: NewModelScreenProps & { readonly daxel: Daxel }) {
  // The key joins both ids with a space: user "u1" and project "p7" share the draft "u1 p7", and
  // another user in the same project gets another one.
  const [store] = useState(() => findDraft(`${useAppState.getState().user?.id} ${daxel.daxelId}`));
  const resetDraft = useDraftState((draft) => draft.resetDraft);
  // Read once, at mount. Were it to follow the store, each move of the map would change the range
  // and come back to the map as new places.
  const [chosenPlaces] = useState(() => getCorners(store.getState()));
  const state = useStore(store);
  // Stays false until the first submit or the first change of the name, so an untouched form
  // doesn't open with a complaint about an empty name.
  const [isChecked, setChecked] = useState(false);
  // What the service refused, by field. It is separate from the errors in the store, which are
  // computed here without asking the service.
  const [issues, setIssues] = useState<CreateVarnixErrors>({});
  const [failure, setFailure] = useState<string>();
  // The address picked last in the search. While it is set it goes before the other sources of
  // places.
  const [found, setFound] = useState<AddressLocation>();
  const site = useProjectSite(daxel.daxelId);
  /** What the map began with. Later news of the project don't move it under people's hands. */
  const [keptPlaces, setKeptPlaces] = useState<readonly CoordinateDto[]>();
  // The order is: found address, places kept when people began to use the map, corners of the
  // draft, site of the project. The memo also hands the map the same array until one of these
  // changes, even when the array is empty.
  const places = useMemo(
    () => (found ? getPlaces(found) : (keptPlaces ?? chosenPlaces ?? site?.places ?? [])),
    [found, keptPlaces, chosenPlaces, site],
  );
  const isSaving = state.status === "SAVING";
  const create = async (event: FormEvent) => {
    event.preventDefault();
    // Reads the store at the time of the submit, not the state of the last render.
    const { name = "", description, extent, crs } = store.getState();
    setChecked(true);
    setFailure(undefined);
    const errors = computeErrors(store.getState());
    store.setState({ errors });
    // The submit button has only aria-disabled while saving, which doesn't keep a browser from
    // submitting, so a second submit has to end here. No errors means undefined, not an empty
    // object.
    if (isSaving || errors) return;
    store.setState({ status: "SAVING" });
    try {
      // Spaces around the name and description are cut off here, not while people type. The EPSG
      // number is made of the digits in the id, so "EPSG:25832" gives 25832. Without a chosen
      // system the field is undefined.
      const varnixResult = await createEmptyVarnix({
        daxelId: daxel.daxelId,
        name: name.trim(),
        description: description?.trim(),
        extent,
        geographicCoordinateSystem: crs && { horizontalCRS: { id: crs.id, epsg: Number(crs.id.replace(/\D/g, "")) } },
      });
      store.setState({ status: "SAVED", varnixResult });
      // Comes before onCreated, so that the draft is already given up when the caller goes on to
      // another screen.
      resetDraft();
      onCreated(varnixResult);
    } catch (error) {
      const message = reportFailure(error);
      // Issues without a target belong to no field and are left out. If none remain, the general
      // message is shown instead.
      const refused = error instanceof ValidationError ? error.issues.filter(({ target }) => target) : [];
      // One issue with target "name" and message "Taken" becomes { name: "Taken" }. Of two issues
      // for the same target the later message stays.
      if (refused.length > 0) setIssues(Object.fromEntries(refused.map((issue) => [issue.target, issue.message])));
      else setFailure(message);
      store.setState({ status: "ERROR" });
      // All that was typed stays, and can be changed.
      store.getState().setUnsaved();
    }
  };
  // Turns an error key into words and passes undefined through, so callers can use the result both
  // as text and as the sign that there is an error.
  const translate = (key: CreateVarnixErrorKey | undefined) => key && text(key, { max: VARNIX_DESCRIPTION_MAX_LENGTH });
  // The service's refusal goes first and doesn't wait for the check flag, because it can only
  // follow a submit.
  const nameError = issues.name ?? (isChecked ? translate(state.errors?.name) : undefined);
  // Kept regardless of the check flag: the map shows it as a plain hint at first and as an alert
  // once the form is checked.
  const rangeError = translate(state.errors?.range);
  return (
    <div className="home new-model">
      <VarnixForm title={text("createVarnix.title")} onSubmit={create}>
        <InputGrid>
          <Label>{text("createVarnix.labels.project")}</Label>
          <TextInput value={daxel.name} readOnly />
        </InputGrid>
        <InputGrid>
          <Label required>{text("createVarnix.labels.name")}</Label>
          <TextInput
            data-testid="create-varnix-name"
            autoFocus
            autoComplete="off"
            value={state.name ?? ""}
            disabled={isSaving}
            status={nameError ? "negative" : undefined}
            onChange={({ target }) => {
              setChecked(true);
              // A refusal was about the former name, so it goes with the first change. The store's
              // own errors take over from there.
              setIssues({});
              state.setName(target.value);
            }}
          />
          {nameError && <StatusMessage status="negative">{nameError}</StatusMessage>}
        </InputGrid>
        <InputGrid>
          <Label>{text("createVarnix.labels.description")}</Label>
          <Textarea
            data-testid="create-varnix-description"
            rows={2}
            value={state.description ?? ""}
            disabled={isSaving}
            status={state.errors?.description ? "negative" : undefined}
            onChange={({ target }) => state.setDescription(target.value)}
          />
          <StatusMessage status={state.errors?.description ? "negative" : undefined}>
            {translate(state.errors?.description) ??
              text("createVarnix.labels.descriptionHint", { max: VARNIX_DESCRIPTION_MAX_LENGTH })}
          </StatusMessage>
        </InputGrid>
        <CoordinateSystemField
          value={state.crs}
          range={rangeError ? undefined : state.range}
          isForModel
          disabled={isSaving}
          onChange={state.setCrs}
        />
        {failure !== undefined && (
          <Alert type="negative">
            {text("createVarnix.errors.failed")} {failure}
          </Alert>
        )}
        <div className="buttons">
          <Button
            onClick={() => {
              // Cancelling gives up what was typed. Leaving the screen in another way doesn't pass
              // through here and leaves the draft as it is.
              resetDraft();
              onClose();
            }}
            data-testid="create-varnix-cancel"
          >
            {text("createVarnix.buttons.cancel")}
          </Button>
          <Button
            type="submit"
            styleType="high-visibility"
            aria-disabled={isSaving || undefined}
            data-testid="create-varnix-submit"
          >
            {text(isSaving ? "createVarnix.buttons.creating" : "createVarnix.buttons.create")}
          </Button>
        </div>
      </VarnixForm>
      {site && (
        <ExtentMap
          label={text("createVarnix.labels.map")}
          places={places}
          boundary={site.boundary}
          loadImagery={loadImagery}
          onExtentChange={(range) => state.setRange(range, toExtent(range))}
          onUse={() => setKeptPlaces(places)}
        >
          <div className="mapls-top-left">
            <div className="mapls-float place-search">
              <AddressSearch name={found?.label ?? ""} range={state.range} onChange={setFound} disabled={isSaving} />
            </div>
          </div>
          {/* The map below stays within reach of the pointer. */}
          <div className="extent-overlay">
            {/* Nobody has done anything wrong when the map opens with a whole country. */}
            {rangeError && isChecked ? (
              <Alert type="negative" data-testid="map-extent-overlay-error">
                {rangeError}
              </Alert>
            ) : (
              <p className="mapls-float">{rangeError ?? text("createVarnix.mapHint")}</p>
            )}
          </div>
        </ExtentMap>
      )}
    </div>
  );
}

interface VarnixFormProps {
  readonly title: string;
  readonly onSubmit: (event: FormEvent) => void;
  readonly children: React.ReactNode;
}

/**
 * Names the form after its heading by a generated id. With noValidate the browser doesn't hold
 * back a submit with its own messages, so the handler runs and the screen's messages appear.
 */
function VarnixForm({ title, onSubmit, children }: VarnixFormProps) {
  const id = useId();
  return (
    <form aria-labelledby={id} onSubmit={onSubmit} noValidate>
      <h2 id={id}>{title}</h2>
      {children}
    </form>
  );
}

/** The site of the project, and what the map begins with: that, else the project's place. `undefined` while it loads. */
function useProjectSite(daxelId: string) {
  const { data: boundary, isPending: isBoundaryPending } = useProjectBoundary(daxelId);
  const { data: project, isPending } = useDaxel(daxelId);
  // Taken out as numbers, so that the memo below depends on the values and not on the identity of
  // the project object.
  const { latitude, longitude } = project ?? {};
  return useMemo(() => {
    // Waits for both answers. With only the project at hand, the map would begin with its point
    // and then jump to the boundary.
    if (isPending || isBoundaryPending) return undefined;
    // Tests the type and not the truth of the values, since 0 is a valid latitude and longitude.
    const hasPlace = typeof latitude === "number" && typeof longitude === "number";
    // A boundary wins over the point. With neither, the list is empty but the site is still
    // defined, so the map is shown.
    const places = boundary?.coordinates ?? (hasPlace ? [{ latitude, longitude }] : []);
    return { boundary: boundary ?? undefined, places };
  }, [boundary, latitude, longitude, isPending, isBoundaryPending]);
}

/** Returns the corners of the place that people have chosen on the map before. */
function getCorners({ range, errors }: CreateVarnixState): readonly CoordinateDto[] | undefined {
  // A range that was refused, for instance as too large, isn't shown again; the caller falls back
  // to the project's site.
  if (!range || errors?.range) return undefined;
  // In a range x is the longitude and y the latitude. Low (8, 47) and high (9, 48) give latitude
  // 47, longitude 8 and then latitude 48, longitude 9.
  return [range.low, range.high].map(({ x: longitude, y: latitude }) => ({ latitude, longitude }));
}

/** Returns what the map is to show of an address. */
function getPlaces({ latitude, longitude, viewport }: AddressLocation): readonly CoordinateDto[] {
  // Without a viewport the address is a single point, and how much to show around it is left to
  // the map.
  if (!viewport) return [{ latitude, longitude }];
  // Two opposite corners are enough to span the viewport: south-west first, then north-east, the
  // same order as in getCorners.
  const { south, west, north, east } = viewport;
  return [
    { latitude: south, longitude: west },
    { latitude: north, longitude: east },
  ];
}

/**
 * Stands outside the component so that its identity never changes between renders. The import is
 * dynamic, so the imagery code is fetched on the first call.
 */
async function loadImagery() {
  const { createCuratedImagery } = await import("#product/models/create/places/createCuratedImagery.ts");
  return createCuratedImagery();
}

/**
 * The same box with named sides, as the service takes it: low (8, 47) and high (9, 48) become west
 * 8, south 47, east 9, north 48. The draft is given both forms together, so that they agree.
 */
function toExtent({ low, high }: LowAndHighXY) {
  return { west: low.x, south: low.y, east: high.x, north: high.y };
}
