import { type Fields, isRecord } from '../../../bridge/reading';

/** Changes only what `told` names, also in the records inside. */
const laidOver = <Known extends object>(known: Known, told: Partial<Known>): Known => {
  const changed = Object.entries<unknown>(told).flatMap(([field, value]) => {
    const before = known[field as keyof Known];
    if (value === undefined) return [];
    if (!isRecord(before)) return [[field, value]];
    return isRecord(value) ? [[field, laidOver<Fields>(before, value)]] : [];
  });
  return { ...known, ...Object.fromEntries(changed) };
};

/**
 * A record after a decision. The service's answer may hold only what was decided, or leave it out if it is empty, false
 * or 0. So the answer changes what was asked for and what it names, and everything else stays as it is known. Lists are
 * complete and need none of this.
 */
export const withAnswer = <Known extends object>(
  known: Known,
  { asked, answer }: { asked: Partial<Known>; answer: Partial<Known> },
): Known => laidOver(laidOver(known, asked), answer);
