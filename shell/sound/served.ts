/** What the sound server lists: its devices, and the streams that programs play and record. */
export type Served = {
  kind: string;
  index: number;
  /** A line of its own, as the name of a device. */
  field: (name: string) => string | undefined;
  /** Something that a program says about itself. */
  property: (name: string) => string | undefined;
};

export const parseServed = (listed: string): Served[] =>
  listed.split(/^(?=[A-Z][a-z]+(?: [A-Z][a-z]+)? #\d+$)/m).flatMap((entry) => {
    const [, kind, index] = /^(.+) #(\d+)\n/.exec(entry) ?? [];
    if (!kind) return [];
    return {
      kind,
      index: Number(index),
      field: (name) => new RegExp(`^\\t${name}: (.*)$`, 'm').exec(entry)?.[1],
      property: (name) => new RegExp(`^\\t\\t${name} = "(.*)"$`, 'm').exec(entry)?.[1],
    };
  });

/** The process that plays or records a stream. One of no program is the server's own plumbing. */
export const processOf = ({ property }: Served): number => Number(property('application.process.id') ?? 0);

/** A monitor gives what an output plays, and is no microphone. */
export const isMonitor = ({ field }: Served): boolean => !['n/a', undefined].includes(field('Monitor of Sink'));
