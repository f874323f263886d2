/*
 * Prepares a further computer with its own display, starts a Studio there against a service that
 * already runs, and signs in up to the workspace. The service remains the caller's to end.
 */
import { onTestFinished } from 'vitest';
import { startDisplay } from './display';
import type { ReadyAccount, RunningService } from './service';
import { reachWorkspace, type SignedInStudio } from './signedIn';
import { prepareComputer } from './studio';

/** Another person at another computer, whose Studio uses the same service; with `known`, the same person. */
export const startSecondStudio = async (
  service: RunningService,
  fields: Parameters<RunningService['createAccount']>[0] = {},
  known?: ReadyAccount,
): Promise<SignedInStudio> => {
  const computer = await prepareComputer(await startDisplay());
  // Registered before the account and the Studio exist, so the computer is ended even when a later
  // step fails.
  onTestFinished(computer.end);
  const account = known ?? (await service.createAccount(fields));
  const studio = computer.start({ env: service.studioEnvironment });
  const page = await studio.page();
  await reachWorkspace(page, account);
  return { studio, page, service, account };
};
