import { expect, test } from 'vitest';
import { createStore } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { createArea, createRuntime } from './areas';

test('what was made last ends first, and no area takes the name of another', () => {
  const { open, atEnd, dispose, ...studio } = createRuntime(createStore(createDefaultStudioState(null)));
  const ended: string[] = [];
  const useLights = createArea<{ isOn: boolean }>('lights');
  open(useLights, { isOn: true, dispose: () => ended.push('lights') });
  atEnd(() => ended.push('watcher'));
  open(createArea<object>('fog'), { dispose: () => ended.push('fog') });

  expect(() => open(createArea<object>('lights'), {})).toThrow('lights');
  expect(useLights.of(studio).isOn).toBe(true);
  dispose();
  expect(ended).toEqual(['fog', 'watcher', 'lights']);
});
