import { glide, SWITCHED_AFTER_MS } from '../graph/nodes';
import type { Socket, SoundInput } from '../graph/soundInputs';
import type { Plugged } from '../playout/soundIntake';
import { type Heard, LOOPBACK, SYSTEM_LOOPBACK } from './shares';

/** An origin that is not on air is let in only after the channel has certainly left the mix. */
const OFF_AIR_DELAY_SECONDS = 0.06;

type Origin = { input: SoundInput; path?: { plugged: Plugged; gate: GainNode } };

/**
 * Puts several origins behind one channel. All of them run, even unheard ones, so a TAKE can switch the sound at once.
 */
export const createSoundSwitch = () => {
  const origins = new Map<string, Origin>();
  let outlet: { socket: Socket; node: GainNode } | undefined;
  let heard: Heard | undefined;

  const wire = () => {
    if (!outlet) return;
    const { socket, node } = outlet;
    for (const [key, origin] of origins) {
      if (!origin.path) {
        origin.path = { plugged: origin.input.plugInto(socket), gate: new GainNode(socket.context, { gain: 0 }) };
        origin.path.plugged.node.connect(origin.path.gate).connect(node);
      }
      const { gate } = origin.path;
      // A scheduled opening would otherwise follow this change and undo it.
      gate.gain.cancelScheduledValues(socket.context.currentTime);
      if (!heard?.origins.includes(key)) glide(gate, 0);
      else if (heard.isOnAir) glide(gate, 1);
      else gate.gain.setTargetAtTime(1, socket.context.currentTime + OFF_AIR_DELAY_SECONDS, 0.005);
    }
  };

  const remove = (key: string) => {
    const { input, path } = origins.get(key) ?? {};
    origins.delete(key);
    input?.stop();
    if (!path) return;
    glide(path.gate, 0);
    setTimeout(() => {
      path.plugged.unplug();
      path.gate.disconnect();
    }, SWITCHED_AFTER_MS);
  };

  const input: SoundInput = {
    id: 'screen-share',
    plugInto: (socket) => {
      const node = new GainNode(socket.context);
      outlet = { socket, node };
      wire();
      return { node, unplug: () => node.disconnect() };
    },
    isProducing: () => heard?.origins.every((key) => origins.get(key)?.input.isProducing()) ?? false,
    ofShare: () => ({
      isOnAir: heard?.isOnAir ?? false,
      audioScope: heard?.origins.some((key) => key === LOOPBACK || key === SYSTEM_LOOPBACK) ? 'system' : 'source',
    }),
    stop: () => {
      outlet = undefined;
      heard = undefined;
      for (const key of origins.keys()) remove(key);
    },
  };

  return {
    input,
    keys: () => [...origins.keys()],
    get: (key: string) => origins.get(key)?.input,
    add: (key: string, added: SoundInput) => {
      remove(key);
      origins.set(key, { input: added });
      wire();
    },
    remove,
    choose: (next: Heard) => {
      heard = next;
      wire();
    },
  };
};
export type SoundSwitch = ReturnType<typeof createSoundSwitch>;
