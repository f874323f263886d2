/*
 * Shows the fields for how a clip behaves: its speed, what it does when its scene comes and goes,
 * and what happens at its end. It keeps no state: each field shows a value from the settings and
 * reports a change as a patch, which the parent merges and passes back in. The kind of clip
 * changes only the wording.
 */
import type { ReactNode } from 'react';
import type { MediaKind } from '../../../../bridge/media/media';
import { Select, Setting, Switch } from '../../../ui';
import { clampMediaRate, type MediaPlaybackSettings } from '../../composition';

/**
 * Written just as String() prints the numbers, because ratesWith removes duplicates by text:
 * "0.50" would stand beside "0.5". A speed of 1 adds nothing to the list, while 1.1 is sorted in
 * between 1 and 1.25.
 */
const RATES = ['0.25', '0.5', '0.75', '1', '1.25', '1.5', '2', '4'];
/**
 * The values are the ones kept in the settings, so a label may change but a value may not. "as
 * const" keeps them as exact strings, which gives onChange the right type.
 */
const AUTO_PLAY = [
  { value: 'restart', label: 'Restart from the in point and play' },
  { value: 'resume', label: 'Play from current position' },
  { value: 'off', label: 'Do nothing' },
] as const;
const ON_INACTIVE = [
  { value: 'pause', label: 'Pause' },
  { value: 'stop', label: 'Stop and reset' },
  { value: 'keep', label: 'Keep playing' },
] as const;
/**
 * Both kinds have the same four values, so the stored setting does not depend on the kind. Only
 * the labels differ, as an audio clip has no frame to hold or hide.
 */
const onEndOf = (kind: MediaKind) =>
  [
    { value: 'hold', label: kind === 'audio' ? 'Stop at the out point' : 'Hold last frame' },
    { value: 'rewind', label: 'Return to the in point' },
    { value: 'hide', label: kind === 'audio' ? 'Mute the source' : 'Hide source' },
    { value: 'loop', label: 'Loop' },
  ] as const;

/** Includes the present speed even if it is none of the usual ones, as in an older project. */
const ratesWith = (rate: number) =>
  [...new Set([...RATES, String(rate)])]
    .sort((a, b) => Number(a) - Number(b))
    .map((value) => ({ value, label: `${value}×` }));

const NOTE =
  'Auto Play starts only when the scene goes on Vero, not while you prepare it in Preview. The clip gets its own mixer channel, and viewers never hear it from Preview.';
/**
 * Each begins with a space because it follows NOTE directly in the same paragraph.
 */
const KIND_NOTES = {
  audio:
    ' An Audio Source has nothing to draw, so it has no place on the canvas and no slot in the layer order. Sounds that you play by hand: choose “Do nothing”.',
  video: ' Position, size, crop and layer are set on the canvas, like any other source.',
};
type MediaBehaviourProps = {
  kind: MediaKind;
  settings: MediaPlaybackSettings;
  /**
   * Gets only the field that was changed. The parent has to merge it with the rest.
   */
  onChange: (patch: Partial<MediaPlaybackSettings>) => void;
  /** Shown before the other fields. */
  children: ReactNode;
};

/** What a clip does when its scene comes on air, and when it has played. */
export const MediaBehaviour = ({ kind, settings, onChange, children }: MediaBehaviourProps) => (
  <>
    <div className="media-dialog__settings">
      {children}
      <Select
        label="Playback speed"
        options={ratesWith(settings.rate)}
        value={String(settings.rate)}
        onChange={(rate) => onChange({ rate: clampMediaRate(Number(rate)) })}
      />
      <Select
        label="Auto Play on scene activation"
        options={AUTO_PLAY}
        value={settings.autoPlay}
        onChange={(autoPlay) => onChange({ autoPlay })}
      />
      <Select
        label="When the scene becomes inactive"
        options={ON_INACTIVE}
        value={settings.onInactive}
        onChange={(onInactive) => onChange({ onInactive })}
      />
      <Select
        label="At the end of the media"
        options={onEndOf(kind)}
        value={settings.onEnd}
        onChange={(onEnd) => onChange({ onEnd })}
      />
      <Setting name="Audio" note="Mute while the source is off">
        <Switch
          label="Mute while the source is off"
          isOn={settings.muteWhenHidden}
          onChange={(muteWhenHidden) => onChange({ muteWhenHidden })}
        />
      </Setting>
    </div>
    <p className="note">
      {NOTE}
      {KIND_NOTES[kind]}
    </p>
  </>
);
