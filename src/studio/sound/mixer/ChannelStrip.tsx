/*
 * Draws the strip of one mixer input and supplies the parts that the Master strip reuses. Values
 * come in through the strip's model, and each key or fader hands the wanted new value to the
 * controller, so nothing here changes a channel directly. The selection is the one piece of state
 * held here, in a store outside the components. An input's strip is drawn again when its model
 * differs as JSON, or when `controller` or `onRemoveInput` is another object, so parents should
 * pass the same ones each time.
 */
import { Headphones, MicOff, X } from 'lucide-react';
import { memo } from 'react';
import { createStore, useStore } from '../../../store';
import { Button, Icon, IconButton, Key, MixerStrip } from '../../../ui';
import { GroupSendGrid } from '../groupsPanel/GroupSendGrid';
import { dbToFader } from '../model/gainLaw';
import { formatDb, type MixerInput } from './mixerViewModel';
import type { MixerController } from './useCanonicalMixer';

/** Shared by every mixer of the page. */
export const selectedChannelStore = createStore<string | null>(null);

/** The parts that the strips of the inputs and the Master share: the fader, the meter and the selection. */
export const useStrip = (key: string, gain: number, controller: MixerController) => {
  // The toolbar's Routing button reads this selection, so pressing or focusing a strip also
  // decides which channel it opens.
  const select = () => selectedChannelStore.update(() => key);
  return {
    isCurrent: useStore(selectedChannelStore, (selected) => selected === key),
    onPointerDown: select,
    onFocus: select,
    // Passed as a function, so the meter can fetch levels without a change of the model, which
    // would draw the strip again.
    readLevel: (side: number) => controller.readLevel(key, side),
    faderTip: '0 dB at the notch, up to +6 dB above it. Double-click to return to 0 dB.',
    fader: {
      value: gain,
      parse: dbToFader,
      onSlide: (to: number) => controller.slideGain(key, to),
      onChange: (to: number) => controller.setGain(key, to),
    },
  };
};

/**
 * A solo elsewhere comes first, because the channel's own mute makes no difference until that solo
 * is cleared. Muted with a solo on Music, the tip reads: Off the broadcast until you clear the
 * solo on “Music”. Also muted by itself. Click to unmute it for afterwards.
 */
const muteTip = (isMuted: boolean, silencedBy: string | undefined): string => {
  if (silencedBy === undefined)
    return isMuted ? 'Muted - off the broadcast. Click to unmute.' : 'Mute - take this channel off the broadcast';
  const afterwards = isMuted ? 'Also muted by itself. Click to unmute it' : 'Click to mute it';
  return `Off the broadcast until you clear the solo on “${silencedBy}”. ${afterwards} for afterwards.`;
};

type MuteKeyProps = {
  title: string;
  /**
   * The channel's own mute only; silence caused by a solo is in `silencedBy`.
   */
  isMuted: boolean;
  /**
   * Title of the channel whose solo silences this one; `undefined` when there is none.
   */
  silencedBy?: string;
  isWide?: boolean;
  /**
   * Receives the state to change to, not the present one.
   */
  onChange: (isMuted: boolean) => void;
};

/**
 * The word names what a click does, while the light shows the present state: a muted channel has a
 * lit key labelled 'Unmute'.
 */
export const MuteKey = ({ title, isMuted, silencedBy, isWide = false, onChange }: MuteKeyProps) => {
  const word = isMuted ? 'Unmute' : 'Mute';
  return (
    <Key
      label={`${word} ${title}`}
      title={muteTip(isMuted, silencedBy)}
      className={isWide ? 'key--wide' : undefined}
      isLit={isMuted}
      aria-keyshortcuts="ArrowLeft ArrowRight"
      onClick={() => onChange(!isMuted)}
    >
      {isWide ? word : 'M'}
    </Key>
  );
};

/**
 * Added to the fader tip of inputs; the Master shows the shared tip alone.
 */
const IF_DISTORTED =
  "If the meter often turns orange, lower this. If your microphone stays distorted, lower its input in the computer's sound settings.";

/** Called for the X of an input. It should ask first: the input would have to be set up again. */
export type RemoveInput = (input: Pick<MixerInput, 'key' | 'title'>) => void;

type KeysProps = { strip: MixerInput; controller: MixerController };
type StripProps = KeysProps & { onRemoveInput: RemoveInput };

/**
 * The mute key has to stay first, because the mixer's arrow keys find it as the first child among
 * the strip's keys. An input that can still be enabled shows one button in place of all keys. The
 * solo key is disabled only while `canSolo` is false and no solo is on, so a solo that is on can
 * still be cleared.
 */
const ChannelKeys = ({ strip: { key, title, soloed, listen, ...strip }, controller }: KeysProps) =>
  strip.canEnable ? (
    <button type="button" className="key key--wide" onClick={controller.enableDesktop}>
      Enable
    </button>
  ) : (
    <>
      <MuteKey
        title={title}
        isMuted={strip.muted}
        silencedBy={strip.silencedBy}
        onChange={(muted) => controller.setMuted(key, muted)}
      />
      <Key
        label={soloed ? `Clear solo on ${title}` : `Solo ${title}`}
        title={
          soloed
            ? 'Solo on - all other channels are off the broadcast. Click to clear.'
            : 'Solo - take all other channels off the broadcast'
        }
        isLit={soloed}
        disabled={!strip.canSolo && !soloed}
        onClick={() => controller.setSoloed(key, !soloed)}
      >
        S
      </Key>
      {strip.canListen && (
        <Key
          label={listen ? `Stop hearing ${title} in your monitor` : `Hear ${title} in your monitor`}
          title={
            listen
              ? `You hear this channel${strip.needsMonitor ? ' while the headphones key of the Master is on, too' : ''}`
              : 'Monitor off - you do not hear this channel'
          }
          isLit={listen}
          isForEar
          onClick={() => controller.setListen(key, !listen)}
        >
          <Icon of={Headphones} />
        </Key>
      )}
    </>
  );

/**
 * Functions and undefined fields vanish from the JSON that `ChannelStrip` compares. A field added
 * to the strip's model must therefore survive `JSON.stringify`, or its changes will not be drawn.
 */
const Strip = ({ strip, controller, onRemoveInput }: StripProps) => {
  const { key, title, error } = strip;
  const shared = useStrip(key, strip.gain, controller);
  // The shared parts are spread first, so the input's own tip and fader replace them. On an error,
  // the notice takes the place of the Routing button, while the sends below remain.
  return (
    <MixerStrip
      {...shared}
      name={title}
      faderTip={`${shared.faderTip} ${IF_DISTORTED}`}
      fader={{ ...shared.fader, isDisabled: !strip.connected, format: (to) => formatDb(to, false) }}
      offBecause={strip.offBecause}
      keys={<ChannelKeys strip={strip} controller={controller} />}
      besideName={
        <>
          {strip.personMuted && (
            <span role="img" aria-label={`${title} is muted`}>
              <Icon of={MicOff} />
            </span>
          )}
          {strip.canRemove && (
            <IconButton
              className="strip__remove"
              icon={X}
              label={`Remove ${title}`}
              data-tip={`Remove ${title} from the mixer`}
              onClick={() => onRemoveInput({ key, title })}
            />
          )}
        </>
      }
    >
      {error ? (
        <p className="strip__trouble" data-tip={error}>
          Source unavailable
        </p>
      ) : (
        <Button size="s" kind="quiet" aria-label={`Routing for ${title}`} onClick={() => controller.openRouting(key)}>
          Routing
        </Button>
      )}
      <GroupSendGrid strip={strip} controller={controller} />
    </MixerStrip>
  );
};

/** Every change of a channel creates a new model. This draws only that channel's strip again. */
export const ChannelStrip = memo(
  Strip,
  (before, now) =>
    before.controller === now.controller &&
    before.onRemoveInput === now.onRemoveInput &&
    JSON.stringify(before.strip) === JSON.stringify(now.strip),
);
