/*
 * Shows the scene on the clock with its running time, and offers to pause, start or reset that
 * time. The scene clock supplies the measured scene and the elapsed time, while the studio state
 * supplies the name and the planned length. Figures and words are read afresh through callbacks,
 * so the card itself renders again just for changes of state, such as the scene becoming late.
 */
import { Pause, Play, RotateCcw } from 'lucide-react';
import { useState } from 'react';
import { classes, formatClock, IconButton, Ruler, TickingText, useForAWhile, useTicks } from '../../../ui';
import { isOnAir, useStore, useStudio } from '../../runtime';
import { useSceneClock } from './sceneClock';
import { marksOf, readSceneTime } from './sceneTimes';
import { isStopwatchRunning } from './stopwatch';

const RESET_WITHIN_MS = 3000;

type ResetProps = {
  onReset: () => void;
  /** On air a second press is needed, since the show may depend on this clock. */
  isLive: boolean;
};

const SceneTimeResetButton = ({ onReset, isLive }: ResetProps) => {
  const [isArmed, setArmed] = useForAWhile(RESET_WITHIN_MS);
  // If the show ends between the two presses, the question is withdrawn, so an old first press
  // cannot count later.
  if (isArmed && !isLive) setArmed(false);

  const press = () => {
    // Off air, one press resets at once. On air, the first press arms the button and resets
    // nothing, and the second disarms it and resets.
    setArmed(isLive && !isArmed);
    if (!isLive || isArmed) onReset();
  };
  return (
    <>
      {isArmed && <span className="legend">Reset?</span>}
      <IconButton
        icon={RotateCcw}
        label={isArmed ? 'Press again to reset the scene time to zero' : 'Reset the scene time to zero'}
        onClick={press}
      />
    </>
  );
};

/** The scene that the audience sees, with its time. */
export const NowCard = () => {
  const sceneClock = useSceneClock();
  const { toggleSceneClock, resetSceneClock } = useSceneClock().actions;
  const { sceneId, isTaken, stopwatch, showSince } = useStore(sceneClock.state, (state) => state);
  const isEmpty = useStudio(({ scenes }) => scenes.length === 0);
  // Vero keeps showing a deleted scene.
  const name = useStudio(({ scenes }) => scenes.find(({ id }) => id === sceneId)?.name ?? 'Deleted scene');
  const plannedSec = useStudio(({ scenes }) => scenes.find(({ id }) => id === sceneId)?.durationSec);
  // Decides the tally and the word on the card. The reset button goes by showSince instead, so the
  // two can differ.
  const isLive = useStudio(isOnAir) && isTaken;
  const isRunning = isStopwatchRunning(stopwatch);

  const read = () => readSceneTime(sceneClock.elapsedMs(), plannedSec);
  const readWords = () => {
    // Parts that do not apply are left out before joining. With no scenes, a paused clock, no show
    // and nothing waiting, the text is just "paused".
    const words = isEmpty ? [] : [read().words];
    if (!isRunning) words.push('paused');
    const showMs = sceneClock.showMs();
    if (showMs !== null) words.push(`show ${formatClock(showMs)}`);
    const waiting = sceneClock.waitingWords();
    if (waiting) words.push(waiting);
    return words.join(' · ');
  };
  // Renders again only when this changes.
  const [isLate, setLate] = useState(() => read().isLate);
  // Lateness comes with the passing of time and not with a store change, so it has to be polled.
  useTicks(250, () => setLate(read().isLate));

  const what = isEmpty ? 'time' : 'scene time';
  const restingWord = isEmpty ? 'Studio' : 'Current';
  const tally = isLive ? 'air' : undefined;
  return (
    <section className={classes('now', isLate && 'now--late')} data-tally={tally} aria-label="Scene clock">
      <div className="now__head">
        <span className="grow cut" dir="auto">
          {isEmpty ? 'No scenes' : name}
        </span>
        <span className="legend now__word">{isLive ? 'VERO' : restingWord}</span>
        <IconButton
          icon={isRunning ? Pause : Play}
          label={`${isRunning ? 'Pause' : 'Start'} the ${what}`}
          data-tip={isRunning || isEmpty ? undefined : 'Paused - start the scene time'}
          onClick={toggleSceneClock}
        />
        <SceneTimeResetButton isLive={showSince !== null} onReset={resetSceneClock} />
      </div>
      <div className="now__time">
        <TickingText className="now__figure" read={() => read().figure} />
        <TickingText className="legend" read={readWords} />
      </div>
      {plannedSec && <Ruler read={() => read().percent} marks={marksOf(plannedSec)} tally={isLate ? 'alert' : tally} />}
    </section>
  );
};
