/*
 * Checks which sign-in advice the service prints at its start, by capturing console.log while
 * accounts are added in a temporary folder.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createAccounts } from './accounts/accounts';
import { createReadyAccount } from './accounts/readyAccount';
import { createSignIns } from './accounts/signIns';
import { signInTeam } from './accounts/team';
import { signInGuest } from './guests/account';
import type { Service } from './service';
import { welcome } from './terminal';

test('the terminal names the only account of a person, whatever guests were tried out', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'varnelo-terminal-'));
  const printing = vi.spyOn(console, 'log').mockImplementation(() => {});
  onTestFinished(() => {
    printing.mockRestore();
    rmSync(folder, { recursive: true });
  });
  const accounts = createAccounts(folder);
  const signIns = createSignIns(accounts);
  // Clears the earlier output first, so each result holds one welcome alone. Without a control
  // address, welcome explains the accounts.
  const said = async () => {
    printing.mockClear();
    await welcome({ addresses: {}, accounts } as Service);
    return printing.mock.calls.join('\n');
  };

  await signInGuest(accounts, signIns, 'Ana');
  await signInTeam(accounts, signIns);
  // With just a guest and the team present, this welcome makes an account itself. The next one
  // must find it and name it.
  const [, email] = /new account: (\S+), password/.exec(await said()) ?? [];
  expect(await said()).toContain(`sign in as ${email}.`);
  // With two accounts of people, no single address can be named.
  await createReadyAccount(accounts);
  expect(await said()).toContain('sign in with your own account.');
});
