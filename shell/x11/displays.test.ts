/*
 * Checks the ids of displays against a real X server that runs without a screen. The test rewrites
 * the EDID property of the first output to imitate a change of monitor, then starts a new watcher
 * on the same connection, so an id can only be recognised by what the property contains.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { RandR } from 'x11';
import { answerOf, connectToDisplay } from './connection';
import { watchDisplays } from './displays';

type Writing = RandR & {
  ChangeOutputProperty: (output: number, name: number, type: number, format: 8, mode: 0, data: Buffer) => void;
};
const INTEGER = 19;

test('another monitor at the same connector is another display, and the first one is known again', async () => {
  // With -displayfd 1 the server picks a free display number and writes it to its output when it
  // is ready, so the first data also ends the wait for its start.
  const server = spawn('Xvfb', ['-displayfd', '1', '-nolisten', 'tcp'], { stdio: ['ignore', 'pipe', 'ignore'] });
  onTestFinished(() => void server.kill());
  const [number] = await once(server.stdout, 'data');
  vi.stubEnv('DISPLAY', `:${String(number).trim()}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  const connection = await connectToDisplay();
  const randr = await connection.extension<Writing>('randr');
  const { outputs } = await answerOf<{ outputs: number[] }>((answer) =>
    randr.GetScreenResourcesCurrent(connection.root, answer),
  );
  const edid = await connection.atom('EDID');
  const withMonitor = async (serialNumber: number) => {
    const description = Buffer.alloc(128, 7);
    // Only bytes 12 to 15 differ between monitors; the others stay 7.
    description.writeUInt32LE(serialNumber, 12);
    // Nothing waits for this request, but the server handles one connection's requests in order,
    // so the watcher reads the new value.
    randr.ChangeOutputProperty(outputs[0] ?? 0, edid, INTEGER, 8, 0, description);
    return (await watchDisplays(connection)).list()[0];
  };
  const unknown = (await watchDisplays(connection)).list()[0];
  // No description is set yet, so the id has no suffix.
  expect(unknown?.id).toBe(unknown?.connector);
  const atHome = await withMonitor(1);
  const inTheHall = await withMonitor(2);
  expect(inTheHall).toEqual({ ...atHome, id: expect.not.stringMatching(`^${atHome?.id}$`) });
  expect(await withMonitor(1)).toEqual(atHome);
  connection.close();
});
