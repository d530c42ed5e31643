import * as v from "valibot";
import { createStore } from "zustand";
import type { ExtentRecord, VarnixRecord } from "#clients/models/hubRecords.ts";
import type { SelectedCrs } from "#clients/provisioning/provisioningRecords.ts";
import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";
import { VARNIX_DESCRIPTION_MAX_LENGTH } from "#product/models/VARNIX_DESCRIPTION_MAX_LENGTH.ts";

/** How many characters the name of a model may have. The service has the same limit. */
const maxNameLength = 255;
/** In degrees of latitude: some 100 km. */
const maxExtent = 0.9;

const isSmallEnough = ({ low, high }: LowAndHighXY) => high.y - low.y <= maxExtent;

/** The messages are `CreateVarnixErrorKey`s. */
export const createVarnixSchema = v.object({
  name: v.pipe(
    v.optional(v.string(), ""),
    v.trim(),
    v.minLength(1, "editVarnix.nameRequired"),
    v.maxLength(maxNameLength, "createVarnix.errors.nameTooLong"),
  ),
  description: v.pipe(
    v.optional(v.string(), ""),
    v.trim(),
    v.maxLength(VARNIX_DESCRIPTION_MAX_LENGTH, "editVarnix.descriptionTooLong"),
  ),
  range: v.optional(
    v.pipe(
      v.custom<LowAndHighXY>(() => true),
      v.check(isSmallEnough, "createVarnix.errors.range"),
    ),
  ),
});

export interface CreateVarnixProps {
  readonly name?: string;
  readonly description?: string;
  readonly crs?: SelectedCrs;
  /** Where the model lies, in degrees. */
  readonly range?: LowAndHighXY;
  /** `range`, in the form that the service wants. */
  readonly extent?: ExtentRecord;
}

/** The key of a text that says what is wrong with a value. */
export type CreateVarnixErrorKey =
  `editVarnix.${"nameRequired" | "descriptionTooLong"}` | `createVarnix.errors.${"nameTooLong" | "range"}`;

export type CreateVarnixErrors = Readonly<Partial<Record<"name" | "description" | "range", CreateVarnixErrorKey>>>;

export interface CreateVarnixState extends CreateVarnixProps {
  /** The first message for each member that is wrong. Absent until something was set, and when all is right. */
  readonly errors?: CreateVarnixErrors;
  readonly status: "UNSAVED" | "SAVING" | "SAVED" | "ERROR";
  readonly varnixResult?: VarnixRecord;
  readonly setName: (name: string) => void;
  readonly setDescription: (description: string) => void;
  readonly setCrs: (crs: SelectedCrs | undefined) => void;
  readonly setRange: (range: LowAndHighXY, extent: ExtentRecord) => void;
  /** Lets people change the form again after a failure. */
  readonly setUnsaved: () => void;
  readonly reset: () => void;
}

/** Keeps what people fill in for a new model, with what is wrong with it. */
export function createVarnixStore() {
  return createStore<CreateVarnixState>((set, get, store) => {
    const change = (props: CreateVarnixProps) =>
      set((state) => ({ ...props, errors: computeErrors({ ...state, ...props }) }));
    return {
      status: "UNSAVED",
      setName: (name) => change({ name }),
      setDescription: (description) => change({ description }),
      setCrs: (crs) => change({ crs }),
      setRange: (range, extent) => change({ range, extent }),
      setUnsaved: () => get().status === "ERROR" && set({ status: "UNSAVED" }),
      reset: () => set(store.getInitialState(), true),
    };
  });
}

export function computeErrors(state: CreateVarnixProps): CreateVarnixErrors | undefined {
  const { success, issues } = v.safeParse(createVarnixSchema, state);
  if (success) return undefined;
  const messages = new Map<string, CreateVarnixErrorKey>();
  for (const issue of issues) {
    const name = String(issue.path?.[0].key);
    if (!messages.has(name)) messages.set(name, issue.message as CreateVarnixErrorKey);
  }
  return Object.fromEntries(messages);
}
