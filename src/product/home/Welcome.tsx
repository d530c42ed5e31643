/*
 * Switches between two views by the sign-in state that account.ts holds: an offer to sign in, and
 * a wait for the browser with a way to cancel. The offer also has one way on without an account:
 * the copies on this computer if there are any, or else the sample. Both views are drawn in the
 * frame that Question gives them.
 */
import { type ReactNode, useEffect, useState } from "react";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { openSample } from "#product/models/openSample.ts";
import { refreshLocalModels } from "#product/models/refreshLocalModels.ts";
import { runOpening, useIsOpening } from "#product/models/useOpening.ts";
import { ProductMark } from "#product/page/ProductMark.tsx";
import { useLocalModels } from "#product/state/useLocalModels.ts";
import { prepareWorkspace } from "#product/viewer/showWorkspace.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { ProgressRadial } from "#ui/kit/progress/ProgressRadial.tsx";
import { cancelSignIn, copySignInAddress, signIn, useSignIn, workOffline } from "./account.ts";
import { Landscape } from "./Bridge.tsx";
import { SvgExternalLink } from "./icons.tsx";
import { text } from "./texts.ts";
import "./Welcome.css";

/** Asks people to sign in, and offers what needs no account. */
export function Welcome() {
  const isSigningIn = useSignIn((state) => state.isSigningIn);
  return (
    <section className="welcome" aria-labelledby="welcome">
      <div className="ask">
        <ProductMark />
        {isSigningIn ? <SigningIn /> : <SignedOut />}
      </div>
      <Landscape />
    </section>
  );
}

function SignedOut() {
  // signIn clears it at the start and leaves it alone when people have cancelled, so only real
  // failures show.
  const hasFailed = useSignIn((state) => state.hasFailed);
  // The button for the sample is only aria-disabled and still gets clicks, so its handler checks
  // this again.
  const isOpening = useIsOpening();
  const copyCount = useLocalModels(({ copies }) => copies.size);
  // Copies with 12, 0 and 3 changes give 15; no copies give 0, the initial value.
  const unsentCount = useLocalModels(({ copies }) =>
    copies.values().reduce((sum, { changedElementCount }) => sum + changedElementCount, 0),
  );
  // Asks for the copies anew with each mount, as their count decides which second button people
  // get.
  useEffect(() => void refreshLocalModels(), []);
  return (
    <Question
      title={text("welcome.title")}
      message={text(hasFailed ? "welcome.failed" : "welcome.hint")}
      isFailure={hasFailed}
    >
      <Button size="large" styleType="high-visibility" endIcon={<SvgExternalLink />} onClick={signIn}>
        {text("welcome.signIn")}
      </Button>
      {copyCount > 0 ? (
        <>
          <Button size="large" onClick={workOffline}>
            {text("welcome.offline")}
          </Button>
          <p className="note">
            {text("welcome.modelsHere", { count: copyCount })}{" "}
            {unsentCount > 0 && text("welcome.unsent", { count: unsentCount })}
          </p>
        </>
      ) : (
        <>
          <Button
            size="large"
            aria-disabled={isOpening || undefined}
            startIcon={isOpening && <ProgressRadial size="x-small" aria-hidden />}
            onClick={() => !isOpening && void runOpening(text("samples.title"), openSample).then(prepareWorkspace())}
          >
            {text(isOpening ? "status.opening" : "welcome.sample")}
          </Button>
          <p className="note">{text("welcome.sampleHint")}</p>
        </>
      )}
    </Question>
  );
}

function SigningIn() {
  // Belongs to this mount: after cancelling and signing in again, the link offers to copy once
  // more.
  const [isCopied, setCopied] = useState(false);
  return (
    <Question title={text("signingIn.title")} message={text("signingIn.hint")}>
      <Button size="large" onClick={cancelSignIn}>
        {text("signingIn.cancel")}
      </Button>
      <p className="note">
        {text("signingIn.noPage")}{" "}
        <button type="button" onClick={() => copySignInAddress().then(() => setCopied(true), reportFailure)}>
          {text(isCopied ? "signingIn.copied" : "signingIn.copy")}
        </button>
      </p>
    </Question>
  );
}

interface QuestionProps {
  readonly title: string;
  readonly message: string;
  readonly isFailure?: boolean;
  readonly children: ReactNode;
}

/**
 * The id of the heading has to stay, as the section in Welcome takes its label from it. A failure
 * is an alert, which screen readers read at once; other messages are a status.
 */
function Question({ title, message, isFailure, children }: QuestionProps) {
  return (
    <>
      <h2 id="welcome">{title}</h2>
      <p role={isFailure ? "alert" : "status"}>{message}</p>
      <div className="buttons">{children}</div>
    </>
  );
}
