/*
 * Puts together a release folder, points it at a local service and checks which environment the
 * Studio runs on. The first start must settle on production. Once the service names development
 * instead, the next start must switch. Both are read from the log file, which outlives the
 * processes that write it.
 */
import { cpSync, existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { startService } from './harness/service';
import { eventually, test } from './harness/studio';

const CHECKOUT = join(import.meta.dirname, '..');

test('an installed release uses the servers that the service names, and switches when they change', async ({
  computer,
}) => {
  const service = await startService();
  onTestFinished(service.end);
  const folder = join(computer.home, 'release');
  // These parts are copied, not linked, because release.json is written into build below and must
  // not end up in the checkout.
  for (const part of ['build', 'dist']) cpSync(join(CHECKOUT, part), join(folder, part), { recursive: true });
  symlinkSync(join(CHECKOUT, 'node_modules'), join(folder, 'node_modules'));
  const servers = { user: `${service.user}/`, media: `${service.media}/` };
  const release = {
    environment: 'production',
    environmentFile: `${service.user}/config/app-environment.json`,
    servers: { development: servers, production: servers },
  };
  writeFileSync(join(folder, 'build', 'host', 'release.json'), JSON.stringify(release));

  const file = join(computer.home, '.config', 'VarNelo Studio', 'VarNelo Studio', 'logs', 'main.log');
  // Tests each pattern against the whole file, so the order of the lines does not matter and lines
  // from an earlier start count too. A file that does not exist yet reads as empty text.
  const logged = (...lines: RegExp[]) =>
    eventually(
      () => (existsSync(file) ? readFileSync(file, 'utf8') : ''),
      (text) => lines.every((line) => line.test(text)),
      60_000,
    );
  computer.start({ folder });
  await logged(/first launch: .* names production - restarting on it/, /application started .* env production/);
  await eventually(() => computer.windows().length > 0);

  await service.setAppEnvironment({ linux: { '1.0.0': 'dev' } });
  // The restarted process has no parent, and carries the product's name.
  const hosts = () => computer.processes().filter(({ command }) => command.startsWith('VarNelo Vero'));
  for (const { id } of hosts()) process.kill(id, 'SIGTERM');
  // The list is read again on each try. The next start has to be a fresh one, not a second one
  // beside the old host.
  await eventually(() => hosts().length === 0);
  computer.start({ folder });
  await logged(/names development \(running on production\) - switching/, /application started .* env development/);
});
