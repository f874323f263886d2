/*
 * Feeds CPU readings by hand into the watcher through a fake bridge, and checks both its state and
 * its log lines.
 */
import { expect, test } from 'vitest';
import { watchSaturation } from './saturation';

test('an overload begins at 92 %, ends after a rest, and each is logged once', () => {
  const lines: string[] = [];
  let report = (_load: { systemCpuPercent: number; cores: number }) => {};
  const onSystemCpu = (listener: typeof report) => {
    report = listener;
    return () => {};
  };
  const { isSaturated } = watchSaturation({ bridge: { stream: { onSystemCpu } }, addLog: (line) => lines.push(line) });
  const after = (...percents: number[]) => {
    for (const systemCpuPercent of percents) report({ systemCpuPercent, cores: 8 });
    return isSaturated();
  };
  // The calls share one watcher, so calm readings add up across them: 99 resets a count of four,
  // then the fifth 82 in a row ends the overload.
  expect([after(91), after(95, -1, 85), after(50, 50, 50, 50, 99), after(82, 82, 82, 82), after(82, 85)]).toEqual([
    false,
    true,
    true,
    true,
    false,
  ]);
  expect(lines).toEqual([
    '[saturation] level=saturated systemCpuPercent=95',
    '[saturation] level=normal systemCpuPercent=82',
  ]);
});
