import type { Store } from '../../../store';
import type { MediaSource } from '../../composition';
import type { OnAir, Program } from '../../program';
import { isCanvasOnVero, type StudioState } from '../../runtime';
import {
  type Canvas,
  type CanvasChange,
  changeEveryCanvas,
  changeLayer,
  createAutomaticChanges,
  findLayer,
  isAnotherScene,
  waitingScenes,
} from '../../scenes';
import { playableOf } from '../transport/playback';
import { clipsInScene, withFilmsBack, withFilmsOfScene, withoutReplaysInTheWay, withWayFor } from './clipRecords';
import { hiddenAtEnd, isActive, shownByPlay } from './clipUses';

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir' | 'change'>;
  changeHistory: Canvas['changeHistory'];
};

/** The films that the next show plays. One that has been deleted or switched off on Preview stays away. */
const filmsOfShow = (state: StudioState, sceneId: string): string[] =>
  clipsInScene(state, sceneId).flatMap((film) => (film.isOver || isActive(film) ? film.id : []));

/** The films on Vero that have hidden themselves and that the next show plays again. */
export const filmsBackWithShow = (state: StudioState, { composition, sceneId }: OnAir): MediaSource[] => {
  const wanted = filmsOfShow(state, sceneId);
  return composition.mediaSources.filter(({ id, isOver }) => isOver && wanted.includes(id));
};

/** Shows and hides clips by themselves, which is no step of undo: films at their end, and clips that Play starts. */
export const createEyes = ({ store, program, changeHistory }: Given) => {
  const { onAir } = program;
  const { inScene } = createAutomaticChanges({ store, changeHistory });

  /** Changes one scene wherever it is, and what Vero shows of it. */
  const changeScene = (sceneId: string, change: CanvasChange, isAlsoOnVero = sceneId === onAir.getState().sceneId) => {
    if (isAlsoOnVero) program.change(change);
    inScene(sceneId, change);
  };
  const changeClip =
    (id: string, change: (clip: MediaSource) => MediaSource): CanvasChange =>
    (canvas) =>
      changeLayer(canvas, 'mediaSources', id, change);

  const isOnCanvas = (id: string) => findLayer(store.getState(), 'mediaSources', id) !== undefined;
  /** The keys belong to the clip on the canvas. If the canvas has no clip, they belong to that on Vero. */
  const sceneOfKeys = (id: string) => (isOnCanvas(id) ? store.getState().activeScene : onAir.getState().sceneId);
  /** Whether Play brings a clip that is off on Vero at once, and not only on Preview. */
  const opensOnVero = (source: MediaSource): boolean => {
    const { id } = source;
    const { composition, sceneId } = onAir.getState();
    const isAtOnce =
      playableOf(source).settings.onEnd === 'hide' || !isOnCanvas(id) || isCanvasOnVero(store.getState());
    return isAtOnce && sceneOfKeys(id) === sceneId && findLayer(composition, 'mediaSources', id) !== undefined;
  };

  return {
    opensOnVero,
    /** Shows a clip that is off when its Play key is pressed. */
    open: (source: MediaSource) => {
      const { id } = source;
      const sceneId = sceneOfKeys(id);
      // "Sound only" may have changed on Preview since the last TAKE.
      const edited = clipsInScene(store.getState(), sceneId).find((clip) => clip.id === id);
      const show = (clip: MediaSource) => shownByPlay({ ...clip, isSoundOnly: (edited ?? clip).isSoundOnly });
      changeScene(sceneId, changeClip(id, show), opensOnVero(source));
    },
    /** Shows a layer that has come behind films that are over. */
    clearWay: (id: string, isOver: (film: MediaSource) => boolean) => {
      for (const sceneId of new Set([onAir.getState().sceneId, sceneOfKeys(id)]))
        changeScene(sceneId, withWayFor(id, isOver));
    },
    /**
     * Hides a film that has ended on Vero, but not its copies in other scenes. One that only Preview shows is hidden if
     * it is played by hand: the others begin when they come on Vero.
     */
    close: (source: MediaSource) => {
      const { id } = source;
      const { composition, sceneId } = onAir.getState();
      const taken = findLayer(composition, 'mediaSources', id);
      if (taken && isActive(taken)) changeScene(sceneId, changeClip(id, hiddenAtEnd));
      else if (playableOf(source).settings.autoPlay === 'off')
        changeScene(store.getState().activeScene, changeClip(id, hiddenAtEnd));
    },
    /** A film that begins with its scene is visible again once that scene has left Vero: the next TAKE begins it. */
    bringFilmsBack: () => {
      const { composition, sceneId: takenId } = onAir.getState();
      const isTaken = (id: string) => findLayer(composition, 'mediaSources', id) !== undefined;
      const state = store.getState();
      for (const sceneId of [state.activeScene, ...waitingScenes(state).map(({ id }) => id)]) {
        const stays = (id: string) => !isAnotherScene(sceneId, takenId) && isTaken(id);
        const isBack = clipsInScene(state, sceneId).some(({ id, isOver }) => isOver && !stays(id));
        if (isBack) changeScene(sceneId, withFilmsBack(stays));
      }
    },
    /** Switches off replays that would play together with another film, or hide the live picture, when the scene returns. */
    leaveScene: (sceneId: string, ...replays: Parameters<typeof withoutReplaysInTheWay>) =>
      changeScene(sceneId, withoutReplaysInTheWay(...replays)),
    /**
     * Every film that is on belongs to its scene from now on, but for replays that are left over. Those that have hidden
     * themselves are back.
     */
    beginShow: (isLeftOver: (film: MediaSource) => boolean) => {
      const change = withFilmsOfScene(isLeftOver);
      program.change(change);
      store.update((state) => changeEveryCanvas(state, change));
      const { sceneId } = onAir.getState();
      const wanted = filmsOfShow(store.getState(), sceneId);
      changeScene(
        sceneId,
        withFilmsBack((id) => !wanted.includes(id)),
      );
    },
  };
};
