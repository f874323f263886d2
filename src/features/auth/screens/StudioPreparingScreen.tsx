/*
 * Shows what happens while Studio starts: a progress bar and a list of stages, or other content
 * given by the caller. One general screen does the layout, and three small ones fill it for
 * restoring a session, a refused sign-in and the first launch. The bar is moved by a timer here,
 * not by reports of real work, and the stage sets its start and its steps. The last fill is shared
 * by the whole module, so a screen that replaces another picks it up.
 */
import { Check } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { Button, Icon, Lamp, Progress, Spinner } from '../../../ui';
import { FormError } from '../form/FormActions';
import { firstFill, nextFill, STAGES, type StageId } from '../session/startupStages';
import { EntryTitle, SignInFrame } from './SignInFrame';

const STEP_MS = 250;
/** Kept for the whole page, so that the bar of the next screen continues where the last one stopped. */
let lastShownFill = 0;

/**
 * Returns the fill for a stage and moves it every 250 ms. The module variable is what the next
 * step is computed from; the React state exists to redraw the bar.
 */
const useStageFill = (stage: StageId): number => {
  const [fill, setFill] = useState(() => firstFill(stage, lastShownFill));
  useEffect(() => {
    // Writes both copies together. If the module variable were left out, each tick would compute
    // the same step again.
    const show = (next: number) => {
      lastShownFill = next;
      setFill(next);
    };
    // Applies the start of a new stage at once. The initial state covers just the first render, so
    // after a change of stage the bar would otherwise wait for the first tick.
    show(firstFill(stage, lastShownFill));
    const timer = setInterval(() => show(nextFill(stage, lastShownFill)), STEP_MS);
    // Without this, the timer of the previous stage would keep writing to the shared fill beside
    // the new one.
    return () => clearInterval(timer);
  }, [stage]);
  return fill;
};

type StageProps = { state: 'complete' | 'checking' | 'waiting'; label: string; status: string };

const Stage = ({ state, label, status }: StageProps) => (
  <li className={`stage stage--${state}`}>
    {state === 'complete' && <Icon of={Check} />}
    {state === 'checking' && <Spinner />}
    {state === 'waiting' && <Lamp />}
    {label}
    <span className="legend">{status}</span>
  </li>
);

/**
 * With `children`, the spinner, step and stage values have no effect, because `StartProgress` is
 * not rendered and no timer runs.
 */
type PreparingProps = {
  title?: string;
  description?: string;
  /** Shown instead of the progress. */
  children?: ReactNode;
  spinnerLabel?: string;
  stepLabel?: string;
  stepStatus?: string;
  note?: string;
  /** Why Studio cannot open yet. */
  problem?: string;
  stage?: StageId;
};

type StartProgressProps = { stage: StageId; spinnerLabel: string; stepLabel?: string; stepStatus: string };

const StartProgress = ({ stage, spinnerLabel, stepLabel, stepStatus }: StartProgressProps) => {
  // Turns a fraction into a percentage with one decimal: 0.4567 becomes 456.7, is rounded to 457
  // and gives 45.7.
  const percent = Math.round(useStageFill(stage) * 1000) / 10;
  // The position splits the list. If it is 1, row 0 is complete, row 1 is being checked and the
  // later rows wait. With no match it would be -1, so each row would wait and the status line
  // would be empty.
  const current = STAGES.findIndex(({ id }) => id === stage);
  return (
    <div>
      <Progress label={spinnerLabel} percent={percent} />
      <p className="legend preparing__doing" role="status">
        {STAGES[current]?.doing}
      </p>
      <ol>
        {STAGES.map(({ id, label, done }, place) => {
          if (place < current) return <Stage key={id} state="complete" label={label} status={done} />;
          if (place > current) return <Stage key={id} state="waiting" label={label} status="Waiting" />;
          // The caller's label and status replace those of the current row only; the other rows
          // keep their own texts.
          return <Stage key={id} state="checking" label={stepLabel ?? label} status={stepStatus} />;
        })}
      </ol>
    </div>
  );
};

export const StudioPreparingScreen = ({
  title = 'Preparing your workspace',
  description,
  children,
  spinnerLabel = 'Preparing Studio',
  stepLabel,
  stepStatus = 'Preparing…',
  note = 'Studio will open automatically when preparation is complete.',
  problem,
  stage = 'workspace',
}: PreparingProps) => (
  <SignInFrame>
    <div className="entry__form">
      <EntryTitle title={title}>{description}</EntryTitle>
      {children ?? (
        <StartProgress stage={stage} spinnerLabel={spinnerLabel} stepLabel={stepLabel} stepStatus={stepStatus} />
      )}
      {problem && <FormError>{problem}</FormError>}
      <p className="note">{note}</p>
    </div>
  </SignInFrame>
);

export const SessionRestoringScreen = ({ problem = '' }: { problem?: string }) => (
  <StudioPreparingScreen
    stage="session"
    description="Securely validating your saved account session."
    stepLabel="Account session"
    stepStatus="Checking…"
    problem={problem}
    note="Studio will open after the saved sign-in is securely validated."
  />
);

/** The press forgets the saved sign-in, which may still be good. So nobody is signed out without it. */
export const SignInRefusedScreen = ({ onSignInAgain }: { onSignInAgain: () => void }) => (
  <StudioPreparingScreen note="If this network has a sign-in page, open it in your browser first. Studio then opens by itself.">
    <FormError>Your saved sign-in was refused.</FormError>
    <Button kind="main" size="l" isWide onClick={onSignInAgain}>
      Sign in again
    </Button>
  </StudioPreparingScreen>
);

export const FirstLaunchPrepScreen = () => (
  <StudioPreparingScreen stage="hardware" description="Validating your session and preparing connected services." />
);
