import { type ComponentType, lazy, type ReactNode, Suspense } from "react";
import { ProvisioningContext } from "#features/provisioning/queries/useQueries.ts";
import { useAppState } from "#product/state/useAppState.ts";
import { loadDialogs } from "./ProjectRuns.tsx";
import type { NewProjectProps } from "./projectDialogs.tsx";
import { getProvisioningServices, loadProvisioningTexts } from "./provisioningServices.ts";

/** Lets the components in it read and change projects with hooks such as `useDaxel`. */
export function ProvisioningProvider({ children }: { readonly children: ReactNode }) {
  // Somebody else has other projects.
  useAppState((state) => state.user);
  useAppState((state) => state.orgPermissions);
  return <ProvisioningContext value={getProvisioningServices()}>{children}</ProvisioningContext>;
}

type Dialogs = Awaited<ReturnType<typeof loadDialogs>>;

/** Loads a dialog when it is first shown, with its texts. */
function lazyDialog<Props extends object>(select: (dialogs: Dialogs) => ComponentType<Props>): ComponentType<Props> {
  const Dialog = lazy(async () => {
    const [dialogs] = await Promise.all([loadDialogs(), loadProvisioningTexts()]);
    return { default: select(dialogs) as ComponentType<object> };
  });
  return (props) => (
    <ProvisioningProvider>
      <Suspense>
        <Dialog {...props} />
      </Suspense>
    </ProvisioningProvider>
  );
}

/**
 * Asks people about a new project, in a dialog on any screen. The project is made also when they go on to other screens:
 * `onClose` is called before, and `onSuccess` after that.
 */
export const DaxelRegistrationComponent = lazyDialog<NewProjectProps>(({ NewProject }) => NewProject);

const Settings = lazyDialog((dialogs) => dialogs.Settings);

export interface ModifyProps {
  readonly onBackButtonClick: () => void;
  /** Leaves it to the screen to say how the work on the project has ended. */
  readonly disableToasts?: boolean;
}

/** Lets people change the chosen project, copy parts of a template into it, or delete it. */
export function Modify({ onBackButtonClick, disableToasts }: ModifyProps) {
  const daxel = useAppState((state) => state.daxel);
  return daxel && <Settings daxel={daxel} onClose={onBackButtonClick} disableToasts={disableToasts} />;
}
