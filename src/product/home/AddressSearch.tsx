/*
 * Turns typed text into a place in two steps. The text settles first, and a query then fetches
 * suggestions for it, which the combo box lists by place id. Choosing one fetches its location,
 * and that location goes to the caller.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { PlaceComboBox } from "#features/provisioning/form/PlaceFields.tsx";
import { text } from "#features/provisioning/provisioningTexts.ts";
import { useProvisioning } from "#features/provisioning/queries/useQueries.ts";
import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";
import { tellOfFailure } from "#product/logging/tellOfFailure.ts";
import {
  type AddressLocation,
  fetchAddressLocation,
  fetchAddressSuggestions,
} from "#product/models/create/places/addressSearch.ts";
import { useDebounced } from "#ui/kit/foundation/useDebounced.ts";

export interface AddressSearchProps {
  readonly name: string;
  /** What the map shows, in degrees: addresses there come first. */
  readonly range: LowAndHighXY | undefined;
  /**
   * Gets the fetched location, not the suggestion, so it's called some time after the choice.
   */
  readonly onChange: (place: AddressLocation) => void;
  readonly disabled?: boolean;
}

/** Finds places by their addresses. */
export function AddressSearch({ name, range, onChange, disabled }: AddressSearchProps) {
  const { queries } = useProvisioning();
  const [searched, setSearched] = useState("");
  const settled = useDebounced(searched.trim(), 200);
  const { low, high } = range ?? {};
  // Without a range the search goes out with no rectangle, so no area is preferred.
  const search = () =>
    fetchAddressSuggestions(settled, low && high && MapCartoRectangle.fromDegrees(low.x, low.y, high.x, high.y));
  const query = { queryKey: ["addresses", settled], queryFn: search, enabled: settled !== "" };
  const { data: suggestions = [], isPending, error } = useQuery(query, queries);
  const choose = async (placeId: string) => {
    const suggestion = suggestions.find(({ data }) => data.placeId === placeId);
    // An id that is no longer among the suggestions is passed over in silence. A failed fetch
    // rejects, and the combo box's handler tells people of it.
    if (suggestion) onChange(await fetchAddressLocation(suggestion));
  };
  // While the typed text differs from the settled one, the suggestions belong to older text, so
  // the state is "searching" and not "notFound".
  return (
    <PlaceComboBox
      name={name}
      options={suggestions.map(({ label, data }) => ({ value: data.placeId, label }))}
      searched={searched}
      state={error ? "failed" : searched.trim() !== settled || isPending ? "searching" : "notFound"}
      onSearch={setSearched}
      onChoose={(placeId) => void choose(placeId).catch((error: unknown) => tellOfFailure(text("place.failed"), error))}
      disabled={disabled}
    />
  );
}
