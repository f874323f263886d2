/*
 * Compares versions and turns the policy of the service into one verdict for this front end.
 * Values from outside pass through parseVersionParts, and whatever holds no number drops out of
 * the comparison. The verdict is plain data; compatibilityNotice words the two kinds that stop the
 * operator.
 */
import type { Compatibility } from '../../../../bridge/app/updates';
import { fieldsOf, textOf } from '../../../../bridge/reading';

type Version = [major: number, minor: number, patch: number];

const parseVersionParts = (given: unknown): Version | undefined => {
  const [found] = textOf(given).match(/\d+(\.\d+){0,2}/) ?? [];
  if (!found) return undefined;
  const [major = 0, minor = 0, patch = 0] = found.split('.').map(Number);
  return [major, minor, patch];
};
export const normalizeVersion = (given: unknown): string | undefined => parseVersionParts(given)?.join('.');

/** False if either of them is not a version. */
export const isVersionOlder = (one: unknown, other: unknown): boolean => {
  const left = parseVersionParts(one);
  const right = parseVersionParts(other);
  if (!left || !right) return false;
  // The first part that differs decides: for 1.9.9 and 1.10.0 that is index 1, where 9 is less
  // than 10. Equal versions give -1 and are not older.
  const differing = left.findIndex((part, index) => part !== right[index]);
  return differing >= 0 && (left[differing] ?? 0) < (right[differing] ?? 0);
};

export type Verdict =
  | { status: 'ok' }
  | { status: 'update-available'; latest: string }
  | { status: 'update-required'; minSupported: string }
  | { status: 'server-too-old'; server: 'user' | 'media'; required: string; actual: string };

type Given = { frontEnd: string; version: string; policy: Compatibility | null };

/** Judges whether this version and the servers still fit together. A missing or unreadable answer never stops anybody. */
export const evaluateVersionCompatibility = ({ frontEnd, version, policy }: Given): Verdict => {
  const row = fieldsOf(fieldsOf(policy?.frontEnds)[frontEnd]);
  const servers = [
    { server: 'user', required: row.requiresUserServer, actual: policy?.userServerVersion },
    { server: 'media', required: row.requiresMediaServer, actual: policy?.mediaServerVersion },
  ] as const;
  // Servers are judged before this version, and the user server is named if both are too old.
  const old = servers.find(({ required, actual }) => isVersionOlder(actual, required));
  if (old) {
    // Both versions were readable, or isVersionOlder would have been false; the fallbacks only
    // satisfy the types.
    const required = normalizeVersion(old.required) ?? '';
    const actual = normalizeVersion(old.actual) ?? '';
    return { status: 'server-too-old', server: old.server, required, actual };
  }
  const { minSupported, latest } = row;
  // This has to come before the check of latest, or a version that is too old for both would get
  // the milder verdict.
  if (isVersionOlder(version, minSupported)) return { status: 'update-required', minSupported: textOf(minSupported) };
  return isVersionOlder(version, latest) ? { status: 'update-available', latest: textOf(latest) } : { status: 'ok' };
};

const SERVICES = { user: 'account', media: 'media' };

/** The title and text for a verdict that stops the operator, otherwise undefined. */
export const compatibilityNotice = (verdict: Verdict): { title: string; text: string } | undefined => {
  if (verdict.status === 'update-required')
    return {
      title: 'Update required',
      text: `This version is no longer supported. Update to ${verdict.minSupported} or newer to carry on.`,
    };
  if (verdict.status !== 'server-too-old') return undefined;
  const { server, required, actual } = verdict;
  return {
    title: 'Service unavailable',
    text: `This build needs the ${SERVICES[server]} service at ${required} or newer, and ${actual} is deployed. Nothing here can be installed to fix it - please contact support.`,
  };
};
