/*
 * Shows one channel's mute button, fader and level meter in a row. While the fader slides, the
 * gain goes straight to the controller; `onGain` gets the value from the slider's change event.
 * Mute goes to the parent through `onMute`, and the level is read through the controller when the
 * meter asks for it.
 */
import './mixer.css';
import { Volume1, Volume2, VolumeX } from 'lucide-react';
import { IconButton, Meter, Slider } from '../../../ui';
import { UNITY_FADER } from '../channels';
import { clampFader, dbToFader, faderToDb } from '../model/gainLaw';
import { useMixerController } from './useCanonicalMixer';

/**
 * Faders snap to quarters: 74.97 is shown as 75.
 */
const STEP = 0.25;
const SILENT = { level: 0, peak: 0 };

export const formatVolumeDb = (fader: number): string => {
  const db = faderToDb(fader);
  // Sizes under 0.05 would round to 0.0 and still carry a sign, so they read "0 dB". From 10 dB up
  // the decimal is dropped: -20 dB, but -4.0 dB.
  const size = Math.abs(db);
  if (!Number.isFinite(db)) return '-∞';
  return size < 0.05 ? '0 dB' : `${db > 0 ? '+' : '-'}${size.toFixed(size < 10 ? 1 : 0)} dB`;
};

type Props = {
  title: string;
  channelKey: string;
  gain: number;
  muted: boolean;
  /** Another channel is soloed. `muted` then says whether this one is muted afterwards. */
  isOverruled?: boolean;
  onGain: (gain: number) => void;
  onMute: (muted: boolean) => void;
  onHold?: () => void;
};

/** A channel's fader, mute and level, small enough for a row. */
export const SourceVolumeControl = (props: Props) => {
  const { title, channelKey, gain, muted, isOverruled = false, onGain, onMute, onHold } = props;
  const isSilent = muted || isOverruled;
  const { slideGain, readLevel } = useMixerController();
  const value = Math.round(clampFader(gain) / STEP) * STEP;
  const audible = value < UNITY_FADER / 2 ? Volume1 : Volume2;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it keeps a drag of the slider from dragging the row.
    <div
      className="source-volume"
      draggable
      onPointerDown={onHold}
      onDragStart={(event) => {
        // The wrapper is draggable only to catch the drag here: it is cancelled, and the row
        // around it never sees it.
        event.preventDefault();
        event.stopPropagation();
      }}
    >
      <IconButton
        icon={muted || value === 0 ? VolumeX : audible}
        label={`${muted ? 'Unmute' : 'Mute'} ${title}`}
        data-tip={muted ? 'Muted' : 'Mute'}
        isLit={muted}
        onClick={() => onMute(!muted)}
      />
      <div className="source-volume__travel" title="Double-click for 0 dB">
        <Slider
          hasReadout
          label={`${title} volume`}
          value={value}
          step={STEP}
          restsAt={UNITY_FADER}
          format={isSilent ? () => 'Off' : formatVolumeDb}
          parse={dbToFader}
          onSlide={(to) => {
            slideGain(channelKey, to);
            // Raising a muted fader unmutes it. During another channel's solo it must not, since
            // `muted` then describes the time after the solo.
            if (muted && !isOverruled && to > 0) onMute(false);
          }}
          onChange={onGain}
        />
        <Meter isLying label={`${title} level`} read={() => (isSilent ? SILENT : readLevel(channelKey))} />
      </div>
    </div>
  );
};
