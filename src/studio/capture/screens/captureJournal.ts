export type CaptureStage =
  | 'add-button-clicked'
  | 'renderer-request-started'
  | `picker-${'enumeration-started' | 'opened' | 'cancelled'}`
  | `source-${'selected' | 'prepare-started' | 'prepare-completed'}`
  | `video-capture-${'called' | 'resolved' | 'rejected'}`
  | 'tracks-returned'
  | 'stream-registered'
  | 'completed'
  | 'invalidated'
  | 'disposed';

/** One attempt to share a screen. Each stage is logged. */
export type CaptureRequest = {
  id: string;
  generation: number;
  stage: (stage: CaptureStage, detail?: string) => void;
  /** Logs the last stage, and that the request is disposed of. */
  end: (stage: CaptureStage, detail?: string, left?: string) => void;
  currentStage: () => CaptureStage | undefined;
  isOpen: () => boolean;
  /** It has asked for a capture and has no answer yet, even if nobody waits for it any more. */
  isUnresolved: () => boolean;
};

const TERMINAL: readonly CaptureStage[] = ['completed', 'invalidated', 'disposed'];
const OUTCOMES: readonly CaptureStage[] = ['video-capture-resolved', 'video-capture-rejected'];

/** Numbers and logs the attempts, so that the log shows where a capture hangs. */
export const createCaptureJournal = (addLog: (line: string) => void) => {
  let requests: CaptureRequest[] = [];
  let begun = 0;

  return {
    begin: (first: CaptureStage, detail?: string): CaptureRequest => {
      const generation = ++begun;
      const id = `cap-${generation}`;
      const stages: CaptureStage[] = [];
      const pass = (stage: CaptureStage, said?: string) => {
        stages.push(stage);
        addLog(`[capture-req ${id} gen=${generation}] stage=${stage}${said ? ` ${said}` : ''}`);
      };
      const request: CaptureRequest = {
        id,
        generation,
        stage: pass,
        end: (stage, said, left) => {
          pass(stage, said);
          pass('disposed', left);
        },
        currentStage: () => stages.at(-1),
        isOpen: () => !stages.some((stage) => TERMINAL.includes(stage)),
        isUnresolved: () =>
          stages.lastIndexOf('video-capture-called') > stages.findLastIndex((stage) => OUTCOMES.includes(stage)),
      };
      // Forgets finished requests.
      requests = [...requests.filter((older) => older.isOpen() || older.isUnresolved()), request];
      request.stage(first, detail);
      return request;
    },
    openRequestIds: () => requests.filter((request) => request.isOpen()).map(({ id }) => id),
    unresolvedCaptureAttempts: () => requests.filter((request) => request.isUnresolved()).length,
  };
};
export type CaptureJournal = ReturnType<typeof createCaptureJournal>;
