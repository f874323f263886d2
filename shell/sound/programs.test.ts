import { expect, test } from 'vitest';
import { parsePlayingStreams } from './programs';

test("programs are found by their process; the server's own loops, which would double them, are not", () => {
  const listed = [
    'Client #5\n\tDriver: PipeWire\n\tProperties:\n\t\tpipewire.sec.pid = "77"',
    'Sink Input #7\n\tDriver: protocol-native.c\n\tProperties:\n\t\tapplication.process.id = "4120"',
    'Sink Input #9\n\tDriver: module-loopback.c\n\tProperties:\n\t\tmedia.name = "application.process.id = \\"1\\""',
    'Sink Input #12\n\tProperties:\n\t\tmedia.name = "Sink Input #3"\n\t\tapplication.process.id = "88"',
    'Sink Input #13\n\tClient: 5\n\tProperties:\n\t\tapplication.name = "player"',
    'Sink Input #14\n\tClient: n/a\n\tProperties:\n\t\tnode.virtual = "true"\n',
  ].join('\n\n');
  expect(parsePlayingStreams(listed)).toEqual([
    { index: 7, processId: 4120 },
    { index: 12, processId: 88 },
    { index: 13, processId: 77 },
  ]);
});
