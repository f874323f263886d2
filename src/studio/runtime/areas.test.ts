/*
 * Runs the runtime with small made-up areas, without React: `of` takes the place of the hook. The
 * first test follows opening and ending, the second what the listener hears of a call.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { createArea, createRuntime } from './areas';

test('services end in reverse order, and two areas cannot have the same name', () => {
  // What remains in `studio` is the store and the services, which is all that `of` needs.
  const { open, atEnd, dispose, ...studio } = createRuntime(createStore(createDefaultStudioState(null)));
  const ended: string[] = [];
  const useLights = createArea<{ isOn: boolean }>('lights');
  open(useLights, { isOn: true, dispose: () => ended.push('lights') });
  // Goes into the same list as the `dispose` of the services, so it ends between the two areas
  // that were opened around it.
  atEnd(() => ended.push('watcher'));
  open(createArea<object>('fog'), { dispose: () => ended.push('fog') });

  // The name is checked before anything is stored, so the first service stays in place, as the
  // next check shows.
  expect(() => open(createArea<object>('lights'), {})).toThrow('lights');
  expect(useLights.of(studio).isOn).toBe(true);
  dispose();
  expect(ended).toEqual(['fog', 'watcher', 'lights']);
});

test('actions that components call are reported with their result; calls between services are not', async () => {
  const heard: unknown[] = [];
  const store = createStore(createDefaultStudioState(null));
  const { open, ...studio } = createRuntime(store, ({ action, given, answered }) =>
    heard.push([action, given, answered]),
  );
  const useLights = createArea<{ actions: { dim: (to: number) => Promise<string> } }>('lights');
  const dim = async (to: number) => {
    if (to < 0) throw new Error('Darker than dark.');
    return 'dimmed';
  };
  // `open` returns the service as it was given. The reporting wrapper is found only through `of`,
  // so `dim(1)` below is not heard.
  const service = open(useLights, { actions: { dim } });
  await service.actions.dim(1);
  expect(await useLights.of(studio).actions.dim(2)).toBe('dimmed');
  await expect(useLights.of(studio).actions.dim(-1)).rejects.toThrow('Darker');
  // A call is reported before it runs, and again once its promise resolves. The rejected `dim(-1)`
  // therefore has just the first report.
  expect(heard).toEqual([
    ['dim', [2], undefined],
    ['dim', [2], { answer: 'dimmed' }],
    ['dim', [-1], undefined],
  ]);
});
