import { useEffect } from "react";
import { toDaxel } from "#clients/projects/DaxelRecord.ts";
import { usePagedList } from "#features/provisioning/browser/PagedList.ts";
import { PagedListStatus } from "#features/provisioning/browser/pagedListReducer.ts";
import { openSharedModel } from "#product/models/openSharedModel.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { SvgFolder } from "#ui/kit/icons/icons.tsx";
import { Button } from "#ui/kit/input/Button.tsx";
import { signIn } from "./account.ts";
import { daxelList, varnixList } from "./lists.ts";
import { ModelTile } from "./ModelTile.tsx";
import { text } from "./texts.ts";
import "./home.css";

/** The projects, and the models of the chosen one. */
export function ProjectsScreen() {
  const user = useAppState((state) => state.user);
  if (!user)
    return (
      <section className="home-main">
        <h2>{text("welcome.title")}</h2>
        <Button styleType="high-visibility" onClick={signIn}>
          {text("welcome.signIn")}
        </Button>
      </section>
    );
  return (
    <div className="home">
      <Projects />
      <Models />
    </div>
  );
}

function Projects() {
  const { items } = usePagedList(daxelList);
  const chosen = useAppState((state) => state.daxel);
  const hasToken = useAuthorizationState(({ accessToken }) => accessToken !== "");
  useEffect(() => {
    daxelList.start();
    // Without a token nothing could be loaded.
    if (hasToken && daxelList.state.status === PagedListStatus.FetchFailed) daxelList.refetch();
  }, [hasToken]);
  useEffect(() => {
    if (!chosen && items[0]) useAppState.setState({ daxel: toDaxel(items[0]) });
  }, [chosen, items]);
  return (
    <section className="projects" aria-label={text("projects.title")}>
      <h2>{text("projects.title")}</h2>
      {items.map((item) => (
        <button
          key={item.id}
          type="button"
          aria-pressed={item.id === chosen?.daxelId}
          onClick={() => useAppState.setState({ daxel: toDaxel(item) })}
        >
          <SvgFolder /> {item.displayName}
        </button>
      ))}
    </section>
  );
}

function Models() {
  const { items } = usePagedList(varnixList);
  const daxel = useAppState((state) => state.daxel);
  useEffect(() => {
    if (!daxel) return;
    varnixList.setQuery({ daxelId: daxel.daxelId, searchText: "" });
    varnixList.start();
  }, [daxel]);
  return (
    <section className="home-main" aria-labelledby="project">
      <div className="home-title">
        <h2 id="project">{daxel?.name}</h2>
      </div>
      <div className="model-grid">
        {items.map((varnix) => (
          <ModelTile
            key={varnix.id}
            name={varnix.name}
            description={varnix.description ?? undefined}
            onOpen={() => void openSharedModel(varnix)}
          />
        ))}
      </div>
    </section>
  );
}
