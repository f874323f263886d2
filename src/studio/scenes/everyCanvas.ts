import type { Composition } from '../composition';
import type { StudioState } from '../runtime';
import type { Production, SetAside } from './state';

export type CanvasChange = <Canvas extends Composition>(canvas: Canvas) => Canvas;

/** The scenes that are not on the canvas. The open one is edited in the state itself, and its record is old. */
export const waitingScenes = ({ scenes, activeScene }: Production): Production['scenes'] =>
  scenes.filter(({ id }) => id !== activeScene);

/** What the scenes of a production show. The canvas comes first, and counts even if every scene has been deleted. */
export const canvasesOf = (production: Production): Composition[] => [
  production,
  ...waitingScenes(production).map(({ composition }) => composition),
];

/** What a scene shows, whether it is open or not. */
export const canvasOfScene = (production: Production, sceneId: string): Composition | undefined =>
  sceneId === production.activeScene ? production : production.scenes.find(({ id }) => id === sceneId)?.composition;

/** Changes one scene, which may be open. Returns the same state if nothing changes. */
export const withSceneChanged = (state: StudioState, sceneId: string, change: CanvasChange): StudioState => {
  if (sceneId === state.activeScene) return change(state);
  const scene = state.scenes.find(({ id }) => id === sceneId);
  const composition = scene && change(scene.composition);
  if (!composition || composition === scene.composition) return state;
  return { ...state, scenes: state.scenes.map((other) => (other === scene ? { ...scene, composition } : other)) };
};

/** Changes the canvas and all scenes of one production. Unchanged parts stay the same objects. */
export const changeEveryScene = <Each extends Composition & Pick<StudioState, 'scenes'>>(
  production: Each,
  change: CanvasChange,
): Each => {
  const scenes = production.scenes.map((scene) => {
    const composition = change(scene.composition);
    return composition === scene.composition ? scene : { ...scene, composition };
  });
  const changed = change(production);
  return scenes.every((scene, index) => scene === production.scenes[index]) ? changed : { ...changed, scenes };
};

const onVero = (setAside: SetAside, change: CanvasChange): SetAside => {
  const { onAir } = setAside;
  const composition = onAir && change(onAir.composition);
  return !composition || composition === onAir.composition
    ? setAside
    : { ...setAside, onAir: { ...onAir, composition } };
};

/** Changes the canvas, all scenes, and the production that is set aside. Unchanged parts stay the same objects. */
export const changeEveryCanvas = (state: StudioState, change: CanvasChange): StudioState => {
  const changed = changeEveryScene(state, change);
  const setAside = state.setAside && onVero(changeEveryScene(state.setAside, change), change);
  return setAside === state.setAside ? changed : { ...changed, setAside };
};
