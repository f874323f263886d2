/** A layer that waits for a camera or screen. The next capture of its kind goes there. */
export type RelinkTarget = {
  kind: 'camera' | 'screen';
  slotId: string;
  /** Replaces the name and crop as well. */
  replace?: boolean;
  /** Restored automatically, so the operator's earlier choices stay. */
  isRestored?: boolean;
  /** The operator wants viewers to see it at once, whatever scene is on Preview. */
  isForViewers?: boolean;
};

const RELINK_RESOLVED_EVENT = 'varnelo:relink-resolved';

type Given = { page: Pick<Window, 'dispatchEvent'>; addLog: (line: string) => void };

export const createRelink = ({ page, addLog }: Given) => {
  let pending: RelinkTarget | undefined;

  return {
    beginRelink: (target: RelinkTarget) => {
      pending = target;
    },
    cancelRelink: () => {
      pending = undefined;
    },
    /** The layer for which the operator is choosing. */
    waitingSlot: (kind: RelinkTarget['kind']): string | undefined =>
      pending?.kind === kind ? pending.slotId : undefined,
    takePendingRelink: (kind: RelinkTarget['kind']): RelinkTarget | undefined => {
      if (pending?.kind !== kind) return undefined;
      const target = pending;
      pending = undefined;
      return target;
    },
    /**
     * Starts a capture for this layer. If the operator is choosing one for another layer, that choice is not affected.
     */
    startInto: (target: RelinkTarget, start: () => Promise<void>): Promise<void> => {
      const chosen = pending;
      pending = target;
      const started = start();
      pending = chosen;
      return started;
    },
    /** The layer no longer waits: it has its capture, or was deleted meanwhile. */
    reportRelinked: ({ kind, slotId, replace }: RelinkTarget, { isSlotGone = false } = {}) => {
      if (isSlotGone) addLog(`[projects] "${slotId}" no longer exists - the selected ${kind} is a new source.`);
      else if (replace) addLog(`[screen] replaced "${slotId}" with the selected screen, in its place.`);
      else
        addLog(
          `[projects] relinked "${slotId}" to the selected ${kind} - saved position, size, rotation, visibility and layer order kept.`,
        );
      if (!replace) page.dispatchEvent(new CustomEvent(RELINK_RESOLVED_EVENT, { detail: { kind, slotId } }));
    },
  };
};
export type Relink = ReturnType<typeof createRelink>;
