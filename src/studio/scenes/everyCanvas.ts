import type { Composition } from '../composition';
import type { StudioState } from '../runtime';
import type { SetAside } from './state';

type Change = <Canvas extends Composition>(canvas: Canvas) => Canvas;

/** Changes the canvas and all scenes of one production. Unchanged parts stay the same objects. */
export const changeEveryScene = <Each extends Composition & Pick<StudioState, 'scenes'>>(
  production: Each,
  change: Change,
): Each => {
  const scenes = production.scenes.map((scene) => {
    const composition = change(scene.composition);
    return composition === scene.composition ? scene : { ...scene, composition };
  });
  const changed = change(production);
  return scenes.every((scene, index) => scene === production.scenes[index]) ? changed : { ...changed, scenes };
};

const onVero = (setAside: SetAside, change: Change): SetAside => {
  const { onAir } = setAside;
  const composition = onAir && change(onAir.composition);
  return !composition || composition === onAir.composition
    ? setAside
    : { ...setAside, onAir: { ...onAir, composition } };
};

/** Changes the canvas, all scenes, and the production that is set aside. Unchanged parts stay the same objects. */
export const changeEveryCanvas = (state: StudioState, change: Change): StudioState => {
  const changed = changeEveryScene(state, change);
  const setAside = state.setAside && onVero(changeEveryScene(state.setAside, change), change);
  return setAside === state.setAside ? changed : { ...changed, setAside };
};
