/*
 * Shows what is ready for a broadcast and what still stands in its way. `ReadyCheck` gathers the
 * signals that live outside the studio state, such as captured tracks, sound and the recording
 * folder, and hands them to `ReadyCheckPage`. The page joins them with the state, and
 * `readyChecks` turns the result into rows and into the decision whether the button may be
 * pressed.
 */
import { useEffect, useState } from 'react';
import { useStore } from '../../../store';
import { Button, Chip, Facts, Lamp, PageSection, Row, SurfacePage } from '../../../ui';
import { useFeeds } from '../../feeds';
import { useProgram } from '../../program';
import { isBroadcasting, useStudio } from '../../runtime';
import { MICROPHONE_CHANNEL, useSound, whyUnheard } from '../../sound';
import { useIsRoomHeard } from '../useIsRoomHeard';
import { useReturningFilms } from '../useReturningFilms';
import { hasPictureSignal, readyChecks, type Signals, streamSummary } from './readyChecks';

type Actions = { onBack: () => void; onGoVero: () => void };

/** The checklist before a broadcast. A warning does not prevent going live. */
export const ReadyCheckPage = ({ onBack, onGoVero, ...signals }: Signals & Actions) => {
  const state = useStudio((whole) => whole);
  // Signals are spread last, so they win if a name occurs in both.
  const given = { ...state, ...signals };
  const checks = readyChecks(given);
  // A single `REQUIRED` blocks the start. A `WARNING` colours its row in the same way, but leaves
  // the button usable.
  const isReady = checks.every((check) => check.state !== 'REQUIRED');
  return (
    <>
      <SurfacePage>
        <PageSection title="Preflight checklist">
          <ul className="page-list">
            {checks.map(({ label, state: word, detail }) => {
              // Other words give no tally, and the lamp is lit for `READY` alone.
              const tally = ['WARNING', 'REQUIRED'].includes(word) ? 'alert' : undefined;
              return (
                <Row key={label} name={label} more={detail} tally={tally}>
                  <Chip isBare tally={tally}>
                    <Lamp tally={tally} isOn={word === 'READY'} />
                    {word}
                  </Chip>
                </Row>
              );
            })}
          </ul>
        </PageSection>
        <PageSection title="Stream summary">
          <Facts facts={streamSummary(given)} />
        </PageSection>
      </SurfacePage>
      <footer className="dialog__foot">
        <p className="note grow" role="status">
          {isReady ? 'Required broadcast checks are ready.' : 'Resolve the required checks before going live.'}
        </p>
        <Button onClick={onBack}>Cancel</Button>
        <Button kind="main" disabled={!isReady || isBroadcasting(state)} onClick={onGoVero}>
          Go live
        </Button>
      </footer>
    </>
  );
};

/** Checks what viewers would get, so it looks at Vero and not at Preview. */
export const ReadyCheck = (actions: Actions) => {
  const feeds = useFeeds();
  const program = useProgram();
  const sound = useSound();
  // Follows the sources as a whole, so that a camera that starts or stops while the page is open
  // renders the checks again.
  const captured = useStore(feeds.sources, (sources) => sources);
  const composition = useStore(program.onAir, (onAir) => onAir.composition);
  const unheardBecause = useStore(sound.hearing, ({ channels }) => whyUnheard(channels, MICROPHONE_CHANNEL));
  // Undefined both before the answer and after a good one, so an unfinished test does not show up
  // as a problem.
  const [recordingProblem, setRecordingProblem] = useState<string>();
  useEffect(() => {
    // Tried once, when the page opens. Where the bridge or the method is absent, the chain ends in
    // `undefined` and no recording problem is reported.
    const tried = window.varnelo?.recording?.tryFolder?.();
    void tried?.then((answer) => setRecordingProblem(answer.ok ? undefined : answer.message));
  }, []);
  // A source gives a picture if its track is live and also enabled. A camera that runs but is
  // switched off has `readyState` "live" and `enabled` false, and does not count. An ID without a
  // captured source does not count either.
  const isCapturing = (id: string) => {
    const track = captured[id]?.track;
    return track?.readyState === 'live' && track.enabled;
  };
  return (
    <ReadyCheckPage
      {...actions}
      hasPicture={hasPictureSignal(composition, isCapturing)}
      returningFilms={useReturningFilms()}
      isRoomHeard={useIsRoomHeard()}
      unheardBecause={unheardBecause}
      recordingProblem={recordingProblem}
    />
  );
};
