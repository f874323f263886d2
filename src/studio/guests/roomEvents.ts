import type { RoomTarget } from '../../../bridge/guests/roomEvents';
import type { VarNeloBridge } from '../../../bridge/mainWindow';

type Host = VarNeloBridge['roomEvents'];
type Liveness = { vero: boolean; presence: boolean };
type Listener = {
  /** `kind` names what has changed; "all" means that anything may have. */
  changed: (kind: string) => void;
  liveness: (now: Liveness) => void;
};
type Room = Liveness & { token: string; listeners: Set<Listener> };

const SILENT: Liveness = { vero: false, presence: false };
const keyOf = ({ productionId, contributionId }: RoomTarget): string =>
  productionId ? `production:${productionId}` : `contribution:${contributionId}`;

/**
 * Events of the service about changes in a production. Listeners to one room share a subscription. Do not rely on
 * events alone: they stop when the network does.
 */
export const createRoomEvents = (host: Host) => {
  const rooms = new Map<string, Room>();

  const stops = [
    host?.onChanged?.((change) => {
      for (const listener of [...(rooms.get(keyOf(change))?.listeners ?? [])]) listener.changed(change.kind);
    }),
    host?.onVero?.((notice) => {
      const room = rooms.get(keyOf(notice));
      if (!room) return;
      room.vero = notice.vero;
      room.presence = notice.vero && notice.presence;
      for (const listener of [...room.listeners]) listener.liveness(room);
    }),
  ];

  return {
    follow: (target: RoomTarget, token: string, listener: Listener): (() => void) => {
      const key = keyOf(target);
      const room = rooms.get(key) ?? { ...SILENT, token: '', listeners: new Set() };
      rooms.set(key, room);
      room.listeners.add(listener);
      if (room.token !== token) {
        room.token = token;
        // After a failure, no event arrives, and listeners read on a clock.
        host?.subscribe?.({ token, ...target }).catch(() => {});
      }
      listener.liveness(room);
      return () => {
        if (!room.listeners.delete(listener) || room.listeners.size > 0) return;
        rooms.delete(key);
        host?.unsubscribe?.(target).catch(() => {});
      };
    },
    dispose: () => {
      for (const stop of stops) stop?.();
    },
  };
};
export type RoomEvents = ReturnType<typeof createRoomEvents>;
