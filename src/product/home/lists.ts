import type { VarnixRecord } from "#clients/models/hubRecords.ts";
import type { DaxelRecord } from "#clients/projects/DaxelRecord.ts";
import type { Send } from "#clients/request/Send.ts";
import { expectDefined } from "#core/expectDefined.ts";
import {
  type DaxelListQuery,
  fetchDaxelPage,
  shouldRestartDaxelQuery,
} from "#features/provisioning/browser/daxelPages.ts";
import { PagedList } from "#features/provisioning/browser/PagedList.ts";
import { createVarnixPageRequest } from "#features/provisioning/browser/varnixPages.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";

export interface VarnixListQuery {
  readonly daxelId: string;
  readonly searchText: string;
}

const getSend = (): Send => expectDefined(getCloudClients(), "This build has no cloud services").send;

/** The projects that home lists. */
export const daxelList = new PagedList<DaxelListQuery, DaxelRecord>({
  query: { requestType: "", daxelSubClass: "Project", orderby: "displayName asc" },
  shouldRestartQuery: shouldRestartDaxelQuery,
  fetchPage: (query, page, signal) => fetchDaxelPage({ send: getSend(), query, page, signal }),
});

/** The models of the chosen project. */
export const varnixList = new PagedList<VarnixListQuery, VarnixRecord>({
  query: { daxelId: "", searchText: "" },
  shouldRestartQuery: (before, after) => before.daxelId !== after.daxelId || before.searchText !== after.searchText,
  async fetchPage({ daxelId, searchText }, page, signal) {
    const { abortController, fetchVarnixs } = createVarnixPageRequest({ send: getSend(), daxelId, searchText, page });
    signal.addEventListener("abort", () => abortController.abort());
    const { varnixs, morePagesAvailable } = await fetchVarnixs();
    return { items: varnixs, hasMore: morePagesAvailable };
  },
});
