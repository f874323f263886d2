import './mixer.css';
import { type CSSProperties, type KeyboardEvent, useRef } from 'react';
import { classes, MixerStrip } from '../../../ui';
import { moveFocusByKey } from '../../../ui/page/rovingFocus';
import { useStudio } from '../../runtime';
import { MASTER_CHANNEL } from '../channels';
import { GuestGroupsPanel } from '../groupsPanel/GuestGroupsPanel';
import { useMixerGuests } from '../groupsPanel/mixerGuests';
import { ChannelStrip, MuteKey, type RemoveInput, useStrip } from './ChannelStrip';
import { MonitorHint, MonitorKey } from './MonitorControl';
import { formatDb, type MixerViewModel, type MonitoringModel } from './mixerViewModel';
import type { MixerController } from './useCanonicalMixer';

/** A guest whose meter is above this level is talking. */
const TALKING_LEVEL = 0.06;

type MixerProps = { model: MixerViewModel; monitoring: MonitoringModel; controller: MixerController };

const MasterStrip = ({ model: { master }, monitoring, controller }: MixerProps) => {
  const shared = useStrip(MASTER_CHANNEL, master.gain, controller);
  return (
    <MixerStrip
      {...shared}
      isMaster
      name={MASTER_CHANNEL}
      fader={{ ...shared.fader, format: (to) => formatDb(to, true) }}
      offBecause={master.muted ? 'Off air' : undefined}
      keys={
        <>
          <MuteKey
            isWide
            title={MASTER_CHANNEL}
            isMuted={master.muted}
            onChange={(muted) => controller.setMuted(MASTER_CHANNEL, muted)}
          />
          <MonitorKey monitoring={monitoring} controller={controller} />
        </>
      }
    />
  );
};

const MUTE_KEYS = '.strip__keys > :first-child';

/** The arrow keys lead from mute to mute, as Tab stops eight times in each channel. */
const moveBetweenMutes = (event: KeyboardEvent<HTMLElement>) => {
  if (event.target instanceof Element && event.target.matches(MUTE_KEYS)) moveFocusByKey(event, MUTE_KEYS);
};

/** Explains the keys under the channels. */
const SendsHint = ({ hasGuests }: { hasGuests: boolean }) => {
  const isWebinar = useStudio(({ system }) => system === 'varbinar');
  if (hasGuests)
    return (
      <p className="note">
        The colors under each channel show who hears it. Press <b>Routing</b> under its level to set it guest by guest.
      </p>
    );
  if (isWebinar) return <p className="note">No guests yet. People who join the webinar go to the audience.</p>;
  return (
    <p className="note">
      No guests yet. Guests who join with an invite link go to that link’s group, or to <b>Backstage</b>.
    </p>
  );
};

export type DeskActions = {
  onRemoveInput: RemoveInput;
  /** Opens the page that shows all guests. */
  onOpenGuestRoom?: () => void;
};
type DeskProps = MixerProps & DeskActions & { density: 'workspace' | 'full' };

export const CanonicalAudioMixer = ({ density, onRemoveInput, onOpenGuestRoom, ...mixer }: DeskProps) => {
  const { guests, groups } = useMixerGuests();
  const { model, monitoring, controller } = mixer;
  const desk = useRef<HTMLDivElement>(null);
  // The hint makes the faders of a low mixer shorter, so it waits until the pointer has left them.
  const isHintDue = () =>
    !desk.current?.matches(':hover') &&
    model.inputs.some(({ key, ownBus }) => ownBus && controller.readLevel(key).level > TALKING_LEVEL);
  // The broadcast and each group have a key, three in a row. The Master has none, but leaves the same space free.
  const sendRows = { '--send-rows': Math.ceil((1 + groups.length) / 3) } as CSSProperties;
  return (
    <div ref={desk} className="mixer-desk" data-press-once>
      <div className="mixer-desk__channels">
        <section
          className={classes('mixer', density === 'full' && 'mixer--full')}
          style={sendRows}
          aria-label="Audio mixer"
          onKeyDown={moveBetweenMutes}
        >
          {model.inputs.map((strip) => (
            <ChannelStrip key={strip.key} strip={strip} controller={controller} onRemoveInput={onRemoveInput} />
          ))}
          <MasterStrip {...mixer} />
        </section>
        <MonitorHint monitoring={monitoring} controller={controller} hasGuests={guests.length > 0} isDue={isHintDue}>
          <SendsHint hasGuests={guests.length > 0} />
        </MonitorHint>
      </div>
      <GuestGroupsPanel onOpenGuestRoom={onOpenGuestRoom} />
    </div>
  );
};
