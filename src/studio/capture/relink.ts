/** A saved layer that the next capture of its kind goes into. */
export type RelinkTarget = {
  kind: 'camera' | 'screen';
  slotId: string;
  /** The screen brings its own name and crop. */
  replace?: boolean;
  /** Found again without the operator, whose earlier choices hold. */
  isRestored?: boolean;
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
    takePendingRelink: (kind: RelinkTarget['kind']): RelinkTarget | undefined => {
      if (pending?.kind !== kind) return undefined;
      const target = pending;
      pending = undefined;
      return target;
    },
    /** For a start that takes its target at once. The slot for which the operator is choosing meanwhile stays theirs. */
    startInto: (target: RelinkTarget, start: () => Promise<void>): Promise<void> => {
      const chosen = pending;
      pending = target;
      const started = start();
      pending = chosen;
      return started;
    },
    /** The slot waits no longer: it has its capture, or it was removed meanwhile. */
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
