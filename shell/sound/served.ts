/** An entry in the sound server's list: a device, or a stream that a program plays or records. */
export type Served = {
  kind: string;
  index: number;
  /** A field on a line of its own, such as the name of a device. */
  field: (name: string) => string | undefined;
  /** A property that a program sets for its stream. */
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

/**
 * The process that plays or records a stream. It is 0 for the server's own streams. Of programs that do not speak
 * PulseAudio's protocol, PipeWire names the process only in the entry of their client.
 */
export const processOf = ({ field, property }: Served, served: readonly Served[]): number => {
  const client = served.find(({ kind, index }) => kind === 'Client' && index === Number(field('Client')));
  return Number(property('application.process.id') ?? client?.property('pipewire.sec.pid') ?? 0);
};

/** A monitor returns the sound that an output plays. It is not a microphone. */
export const isMonitor = ({ field }: Served): boolean => !['n/a', undefined].includes(field('Monitor of Sink'));

/** A sound card tells it by the socket in use, a headset by its form. */
export const isHeadphones = ({ kind, field, property }: Served): boolean =>
  kind === 'Sink' && /head(phone|set)/i.test(`${field('Active Port')} ${property('device.form_factor')}`);
