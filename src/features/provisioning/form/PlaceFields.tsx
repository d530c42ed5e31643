/*
 * Sets one place in two ways, by searching for its name or by typing its coordinates, and both
 * report a whole new place through `onChange`. The parent owns the place; only unfinished text is
 * kept here. Typing a position drops the name, and leaving the field looks up a new one for it.
 * The search waits for typing to settle, asks the service, and turns the places found into
 * options.
 */
import { useState } from "react";
import type { CoordinateDto, PlaceRecord } from "#clients/site/siteRecords.ts";
import { parseLatLong } from "#features/provisioning/geo/parseLatLong.ts";
import { getProvisioningLocale, text } from "#features/provisioning/provisioningTexts.ts";
import { usePlaces, useProvisioning } from "#features/provisioning/queries/useQueries.ts";
import { useLatestRef } from "#ui/kit/foundation/lifecycleHooks.ts";
import { matchesWords } from "#ui/kit/foundation/matchesWords.ts";
import { useDebounced } from "#ui/kit/foundation/useDebounced.ts";
import { ComboBox } from "#ui/kit/input/ComboBox.tsx";
import { InputGrid, Label } from "#ui/kit/input/InputGrid.tsx";
import type { SelectOption } from "#ui/kit/input/OptionList.tsx";
import { selectText } from "./selectText.ts";
import { TextField } from "./TextField.tsx";

export interface Place {
  /** "" when it has none. */
  readonly name: string;
  readonly location?: CoordinateDto;
}

export interface PlaceFieldsProps {
  readonly value: Place;
  readonly onChange: (place: Place) => void;
  /** Called with whether the typed position can be read. */
  readonly onValidated: (isValid: boolean) => void;
  readonly disabled?: boolean;
}

/** Lets people find a place by its name, or type where it is. */
export function PlaceFields({ value, onChange, onValidated, disabled }: PlaceFieldsProps) {
  const { site } = useProvisioning();
  // While this is `undefined`, the field shows the position of `value`. Once people type, their
  // own text is shown, so that it isn't reformatted under their hands.
  const [typed, setTyped] = useState<string>();
  const isWrong = typed !== undefined && typed.trim() !== "" && !parseLatLong(typed);
  // Blank text is valid and clears the place. Text that can't be read is reported as invalid but
  // leaves the last place as it was.
  const readPosition = (position: string) => {
    setTyped(position);
    // The parts are compared with `undefined` below, not tested for truth, since 0 is a valid
    // latitude and longitude.
    const [latitude, longitude] = parseLatLong(position) ?? [];
    onValidated(position.trim() === "" || latitude !== undefined);
    // The name of another place would mislead.
    const location = latitude === undefined || longitude === undefined ? undefined : { latitude, longitude };
    if (location || position.trim() === "") onChange({ name: "", location });
  };
  // `findName` waits for the service, and its own `value` stays that of the render it was made in.
  // The ref tells what the place is afterwards.
  const latest = useLatestRef(value);
  // Runs when the position field loses focus, and asks only for a position without a name. A
  // failed lookup counts as no name found.
  const findName = async () => {
    const { location, name } = value;
    if (!location || name) return;
    const found = await site.getAddress(location).catch(() => "");
    // People may have gone on meanwhile.
    const { current } = latest;
    // Locations are compared by identity: `readPosition` makes a new object for each text it can
    // read, so an answer for an earlier one is dropped. The parent therefore has to keep the
    // object it was given.
    if (found && !current.name && current.location === location) onChange({ name: found, location });
  };
  return (
    <>
      <PlaceSearch
        value={value}
        disabled={disabled}
        onChange={(place) => {
          // Without this the field would go on showing the typed text, and a former complaint
          // would stay, although the chosen place has a position.
          setTyped(undefined);
          onValidated(true);
          onChange(place);
        }}
      />
      <TextField
        fieldName="position"
        label={text("daxelForm.position")}
        value={typed ?? formatPosition(value.location)}
        disabled={disabled}
        error={isWrong ? text("validation.position") : undefined}
        onChange={readPosition}
        onBlur={() => void findName()}
      />
    </>
  );
}

interface PlaceSearchProps {
  readonly value: Place;
  readonly onChange: (place: Place) => void;
  readonly disabled?: boolean;
}

/** Finds towns by the first letters of their names. */
export function PlaceSearch({ value, onChange, disabled }: PlaceSearchProps) {
  const [searched, setSearched] = useState("");
  const settled = useDebounced(searched.trim(), 200);
  const { data: places = [], isPending, error } = usePlaces(settled);
  // Until the debounced text has caught up with the typed one, the places still belong to the
  // earlier text, so this counts as searching too.
  const isSearching = searched.trim() !== settled || isPending;
  const options = places.map(toOption);
  return (
    <PlaceComboBox
      name={value.name}
      options={options}
      searched={searched}
      state={error ? "failed" : isSearching ? "searching" : "notFound"}
      onSearch={setSearched}
      onChoose={(chosen) => {
        // The combo box reports only the option's value, so the record is looked up by it. The
        // entry for the current place isn't among these options, and choosing it changes nothing.
        const place = options.find((option) => option.value === chosen)?.place;
        if (place) onChange({ name: place.name, location: place.location });
      }}
      disabled={disabled}
    />
  );
}

export interface PlaceComboBoxProps {
  /** The name of the chosen place; "" without one. */
  readonly name: string;
  /** What was found for the typed text. */
  readonly options: readonly SelectOption<string>[];
  readonly searched: string;
  /** Shown while there are no options. */
  readonly state: "failed" | "searching" | "notFound";
  readonly onSearch: (text: string) => void;
  readonly onChoose: (value: string) => void;
  readonly disabled?: boolean;
}

/** A field for a place, with those that a service has found. */
export function PlaceComboBox({ name, searched, state, disabled, onSearch, onChoose, ...found }: PlaceComboBoxProps) {
  // Offers the current place while nothing is typed, so that `value` has an option that matches
  // it.
  const known = name && !searched ? [{ value: name, label: name }] : [];
  const keep = (options: readonly SelectOption<string>[], typed: string) =>
    // The service has filtered them. Until it has answered, Enter must not choose what was found for another text.
    state === "searching" ? options.filter(({ label }) => matchesWords(typed.trim(), label)) : options;
  return (
    <InputGrid>
      <Label disabled={disabled}>{text("daxelForm.location")}</Label>
      <ComboBox
        options={[...known, ...found.options]}
        value={name}
        filterFunction={keep}
        onSearch={onSearch}
        emptyStateMessage={text(`place.${searched ? state : "type"}`)}
        onChange={onChoose}
        inputProps={{ name: "location", disabled, placeholder: text("place.type"), onFocus: selectText }}
      />
    </InputGrid>
  );
}

interface PlaceOption {
  readonly value: string;
  readonly label: string;
  readonly sublabel?: string;
  readonly place?: PlaceRecord;
}

/**
 * `country` has to be a well-formed region code, as `of` throws a RangeError for others; "CH"
 * becomes "Switzerland" in English. An empty or missing region leaves no stray comma.
 */
function toOption(place: PlaceRecord): PlaceOption {
  const { name, region, country, location } = place;
  const countryName = new Intl.DisplayNames(getProvisioningLocale() ?? "en", { type: "region" }).of(country);
  return {
    // Many places share a name.
    value: `${name} ${location.latitude} ${location.longitude}`,
    label: name,
    sublabel: [region, countryName].filter(Boolean).join(", "),
    place,
  };
}

/**
 * Latitude comes first here. Rounding to six decimals and converting back to a number drops
 * trailing zeros: 47.5 and 8.54321098 become "47.5, 8.543211".
 */
function formatPosition(location: CoordinateDto | undefined): string {
  return location ? [location.latitude, location.longitude].map((angle) => String(+angle.toFixed(6))).join(", ") : "";
}
