import { setTimeout as sleep } from 'node:timers/promises';
import { Refusal } from '../http/refusal';
import type { Call } from '../http/routes';

/** A fault for the next calls to a path, or to anything below it. */
export type Fault = {
  method?: string;
  path: string;
  /** How many calls it affects; 1 by default. */
  times?: number;
} & (
  | { kind: 'refuse'; status: number; message?: string; code?: string; title?: string }
  | { kind: 'delay'; delayMs: number }
  /** The call is neither carried out nor answered. */
  | { kind: 'hang' }
  /** The call is carried out, and its answer is lost on the way. */
  | { kind: 'lose' }
);

const concerns = (fault: Fault, { method, path }: Call): boolean =>
  (!fault.method || fault.method === method) && (path === fault.path || path.startsWith(`${fault.path}/`));

export const createFaults = () => {
  let faults: Fault[] = [];

  const take = (call: Call): Fault | undefined => {
    const found = faults.find((fault) => concerns(fault, call));
    if (!found) return undefined;
    const { times = 1 } = found;
    faults = faults.flatMap((fault) => {
      if (fault !== found) return [fault];
      return times > 1 ? [{ ...fault, times: times - 1 }] : [];
    });
    return found;
  };

  return {
    add: (fault: Fault): void => {
      faults = [...faults, fault];
    },
    clear: (): void => {
      faults = [];
    },
    /** Resolves to `false` if the answer must be lost. */
    meet: async (call: Call): Promise<boolean> => {
      const fault = take(call);
      if (fault?.kind === 'refuse') {
        const { status, message = 'The service refuses this call.', code, title } = fault;
        throw new Refusal(status, message, { ...(code && { code }), ...(title && { title }) });
      }
      if (fault?.kind === 'delay') await sleep(fault.delayMs);
      if (fault?.kind === 'hang') await new Promise(() => {});
      return fault?.kind !== 'lose';
    },
  };
};
