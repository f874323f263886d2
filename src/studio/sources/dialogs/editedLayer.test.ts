/*
 * Checks that a dialog that edits a layer closes when the active scene changes, and stays closed
 * when the first scene returns. The same steps run for a web overlay, a media source and the
 * filters of a media source. At the end the test tells the two ways of closing apart: the scene
 * change keeps the draft, and closeSourceDialog removes it.
 */
import { expect, test } from 'vitest';
import { createNotices, type StudioState } from '../../runtime';
import { canvasWith } from '../canvas.fixture';
import { createSourceDialogs } from '../createSourceDialogs';

const box = { x: 0, y: 0, w: 960, h: 540 };
const layers = {
  webSources: [{ ...box, id: 'page', name: 'Score', url: 'https://score.test', width: 1920, height: 1080 }],
  mediaSources: [{ ...box, id: 'film', name: 'Film', kind: 'video' }],
} satisfies Partial<StudioState>;

test.each(['editWebOverlay', 'editMediaSource', 'openSourceFilters'] as const)(
  'the dialog of %s closes when another scene comes, and does not come back with its own',
  (open) => {
    const { store, actions: canvas, endStep, changeHistory } = canvasWith();
    const dialogs = createSourceDialogs({
      store,
      canvas,
      endStep,
      changeHistory,
      bridge: {},
      notices: createNotices(store),
      levelOf: () => 0,
      webOverlays: { isOnVero: () => false, actions: { reloadWebSource: () => {} } },
      storage: { getItem: () => null } as unknown as Storage,
    });
    canvas.createScene('Talk');
    store.update((state) => ({ ...state, ...layers }));
    const [scene] = store.getState().scenes;
    if (open === 'editWebOverlay') dialogs.actions.editWebOverlay('page');
    else if (open === 'editMediaSource') dialogs.actions.editMediaSource('film');
    else dialogs.actions.openSourceFilters({ kind: 'media', id: 'film' });
    // Stored under the web page's id in all three runs, also when the dialog of the film is the
    // open one.
    dialogs.drafts.set('page', { url: 'https://cup.test' });
    expect(dialogs.dialog.getState()).not.toBeNull();

    // Both layers are still expected on the canvas after this, so a check for the layer's id alone
    // would leave the dialog open.
    canvas.duplicateScene(scene?.id ?? '');
    expect(dialogs.dialog.getState()).toBeNull();
    canvas.setActiveScene(scene?.id ?? '');
    expect(dialogs.dialog.getState()).toBeNull();

    // The draft is kept until the operator closes the dialog.
    dialogs.actions.editWebOverlay('page');
    expect(dialogs.drafts.get('page')).toEqual({ url: 'https://cup.test' });
    // The overlay's dialog was opened again just above, so closing it finds the id 'page' and
    // drops that draft.
    dialogs.actions.closeSourceDialog();
    expect(dialogs.drafts.size).toBe(0);
  },
);
