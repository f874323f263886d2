import './mixer.css';
import { classes, MixerStrip } from '../../../ui';
import { MASTER_CHANNEL } from '../channels';
import { GuestGroupsPanel } from '../groups/GuestGroupsPanel';
import { ChannelStrip, MuteKey, useStrip } from './ChannelStrip';
import { MonitorKey } from './MonitorControl';
import { formatDb, type MixerViewModel, type MonitoringModel } from './mixerViewModel';
import type { MixerController } from './useCanonicalMixer';

/** A guest whose meter stands above this is talking. */
const TALKING_LEVEL = 0.06;

type MixerProps = { model: MixerViewModel; monitoring: MonitoringModel; controller: MixerController };

const MasterStrip = ({ model: { master, inputs }, monitoring, controller }: MixerProps) => {
  const shared = useStrip(MASTER_CHANNEL, master.gain, controller);
  const isGuestTalking = () =>
    inputs.some(({ key, ownBus }) => ownBus && controller.readLevel(key).level > TALKING_LEVEL);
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
          <MonitorKey monitoring={monitoring} controller={controller} isGuestTalking={isGuestTalking} />
        </>
      }
    />
  );
};

type DeskProps = MixerProps & { density: 'workspace' | 'full'; onOpenGuestRoom?: (() => void) | undefined };

export const CanonicalAudioMixer = ({ density, onOpenGuestRoom, ...mixer }: DeskProps) => (
  <div className="mixer-desk">
    <section className={classes('mixer', density === 'full' && 'mixer--full')} aria-label="Audio mixer">
      {mixer.model.inputs.map((strip) => (
        <ChannelStrip key={strip.key} strip={strip} buses={mixer.model.buses} controller={mixer.controller} />
      ))}
      <MasterStrip {...mixer} />
    </section>
    <GuestGroupsPanel onOpenGuestRoom={onOpenGuestRoom} />
  </div>
);
