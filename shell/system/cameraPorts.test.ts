import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { listCameraPorts } from './cameraPorts';

test('equal cameras are listed with their ports, in the order of their numbers as text', async () => {
  const system = mkdtempSync(join(tmpdir(), 'sys-'));
  onTestFinished(() => rmSync(system, { recursive: true }));
  const add = (number: number, port?: string, interfaceName?: string) => {
    const file = join(system, 'class', `video${number}`);
    mkdirSync(file, { recursive: true });
    writeFileSync(join(file, 'name'), 'HD Cam: HD C\n');
    if (!port) return;
    const device = join(system, 'devices', port);
    mkdirSync(join(device, `${port}:1.0`), { recursive: true });
    writeFileSync(join(device, 'idVendor'), '1a2b\n');
    writeFileSync(join(device, 'idProduct'), '0042\n');
    if (interfaceName) writeFileSync(join(device, `${port}:1.0`, 'interface'), `${interfaceName}\n`);
    symlinkSync(join('..', '..', 'devices', port, `${port}:1.0`), join(file, 'device'));
  };
  add(2, '1-3', 'HD Cam');
  add(3, '1-3', 'HD Cam');
  add(9, '1-7', 'HD Cam');
  add(10, '1-7', 'HD Cam');
  add(11, '1-2.4', 'HD Cam');
  add(12, '1-2.4', 'HD Cam');
  add(4, '1-6');
  add(5);
  expect(await listCameraPorts(join(system, 'class'))).toEqual([
    { kind: 'videoinput', label: 'HD Cam (1a2b:0042)', port: '1-2.4:1.0' },
    { kind: 'videoinput', label: 'HD Cam (1a2b:0042)', port: '1-3:1.0' },
    { kind: 'videoinput', label: 'HD Cam: HD C (1a2b:0042)', port: '1-6:1.0' },
    { kind: 'videoinput', label: 'HD Cam (1a2b:0042)', port: '1-7:1.0' },
  ]);
  expect(await listCameraPorts(join(system, 'elsewhere'))).toEqual([]);
});
