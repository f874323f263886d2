/*
 * A small form that sets the planned time of a scene from a preset or from typed text, or removes
 * it. The text is parsed on each render, and that one result decides whether "Set" is enabled,
 * whether the field is marked invalid and which time is spelled out below. Presets and "No limit"
 * call onSet directly and ignore the text.
 */
import { useState } from 'react';
import { Button, formatClock, TextField } from '../../../ui';
import { parseSceneTime, SCENE_TIME_PRESETS, timeInWords } from './sceneTimes';

/**
 * Gives "30s" for 30 and "5m" for 300. Minutes are not rounded, so 90 would read "1.5m".
 */
const shortTime = (seconds: number): string => (seconds < 60 ? `${seconds}s` : `${seconds / 60}m`);

type Props = {
  plannedSec: number | undefined;
  /** Null removes the limit. */
  onSet: (seconds: number | null) => void;
};

/** Sets the planned time of a scene. */
export const SceneTime = ({ plannedSec, onSet }: Props) => {
  // Filled in once, on mount, so a later change of plannedSec does not overwrite what is being
  // typed.
  const [typed, setTyped] = useState(() => (plannedSec ? formatClock(plannedSec * 1000) : ''));
  const seconds = parseSceneTime(typed);
  return (
    <form
      className="scene-time"
      onSubmit={(event) => {
        event.preventDefault();
        if (seconds !== null) onSet(seconds);
      }}
    >
      <p>Scene time</p>
      <div className="scene-time__presets">
        {SCENE_TIME_PRESETS.map((preset) => (
          <Button key={preset} size="s" aria-pressed={preset === plannedSec} onClick={() => onSet(preset)}>
            {shortTime(preset)}
          </Button>
        ))}
      </div>
      <div className="scene-time__custom">
        <TextField
          label="Custom time, minutes or mm:ss"
          hideLabel
          placeholder="mm:ss"
          autoFocus
          aria-invalid={(typed.trim() !== '' && seconds === null) || undefined}
          value={typed}
          onChange={setTyped}
          onFocus={({ currentTarget }) => currentTarget.select()}
        />
        <Button type="submit" disabled={seconds === null}>
          Set
        </Button>
      </div>
      <p className="note" role="status">
        {seconds !== null && timeInWords(seconds)}
      </p>
      <Button kind="quiet" isWide disabled={!plannedSec} onClick={() => onSet(null)}>
        No limit
      </Button>
    </form>
  );
};
