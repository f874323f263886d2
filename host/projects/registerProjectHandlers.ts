/*
 * Connects the bridge's project requests to one project store. Each handler passes the fields of
 * its request to a store method, and the resulting promise is turned into an answer with either
 * the data or a message. Failures therefore reach the caller as ordinary answers with "ok" set to
 * false.
 */
import type { ProjectResult } from '../../bridge/media/projects';
import type { ImageLibrary } from '../assets/imageLibrary';
import { fileFailure } from '../files/failures';
import type { Shared } from '../shared';
import { ProjectRefusal } from './projectFiles';
import { createProjectStore } from './projectStore';

type Given = Pick<Shared, 'bridge' | 'studioFiles' | 'urls' | 'openFolder' | 'log'> & { library: ImageLibrary };

export const registerProjectHandlers = ({ bridge, studioFiles, urls, openFolder, log, library }: Given) => {
  const { appVersion } = urls;
  // One store serves all requests, so they share its queue. A second store on the same folder
  // would not wait for the first.
  const store = createProjectStore({ projectsDir: studioFiles.projectsDir, library, appVersion, log });

  /** Turns every failure into an answer. */
  const answered = async <Answer extends object>(
    label: string,
    done: Promise<Answer>,
  ): Promise<ProjectResult<Answer>> => {
    try {
      // The fields of the result are placed next to "ok", so the promise must give an object and
      // not a plain value.
      return { ok: true, ...(await done) };
    } catch (error) {
      // A refusal is already written for the operator, so its message is passed on and nothing is
      // logged. Its details, such as "corrupt" or "code", become fields of the answer.
      if (error instanceof ProjectRefusal) return { ok: false, message: error.message, ...error.trouble };
      // Other failures are unexpected. The log gets the original message with the label, and the
      // operator gets a text made from the error.
      log.error('file', `projects:${label} failed: ${(error as Error).message || 'unknown error'}`);
      return { ok: false, message: fileFailure(error, 'The projects folder could not be read or changed.') };
    }
  };

  bridge.answer('projects', 'list', () => answered('list', store.listProjects()));
  bridge.answer('projects', 'create', ({ folder, manifest }) =>
    answered('create', store.createProject(folder, manifest)),
  );
  bridge.answer('projects', 'open', ({ folder }) => answered('open', store.openProject(folder)));
  bridge.answer('projects', 'save', ({ folder, manifest }) => answered('save', store.saveProject(folder, manifest)));
  bridge.answer('projects', 'rename', ({ folder, newFolder, newName }) =>
    answered('rename', store.renameProject(folder, newFolder, newName)),
  );
  bridge.answer('projects', 'savePreset', ({ folder, preset, assets }) =>
    answered('save-preset', store.savePreset(folder, preset, assets)),
  );
  bridge.answer('projects', 'loadPreset', ({ folder, presetId }) =>
    answered('load-preset', store.loadPreset(folder, presetId)),
  );
  bridge.answer('projects', 'renamePreset', ({ folder, presetId, name }) =>
    answered('rename-preset', store.renamePreset(folder, presetId, name)),
  );
  bridge.answer('projects', 'duplicatePreset', ({ folder, presetId, newId, newName }) =>
    answered('duplicate-preset', store.duplicatePreset(folder, presetId, newId, newName)),
  );
  bridge.answer('projects', 'deletePreset', ({ folder, presetId }) =>
    answered('delete-preset', store.deletePreset(folder, presetId)),
  );
  bridge.answer('projects', 'takeAssets', ({ folder, assets }) =>
    answered('take-assets', store.takeAssets(folder, assets)),
  );
  bridge.answer('projects', 'reveal', ({ folder }) => {
    // Joins both steps into one promise, so a failure to open the folder is answered in the same
    // way as a failure to find it.
    const reveal = async () => {
      const path = await store.folderToShow(folder);
      await openFolder(path);
      return { path };
    };
    return answered('reveal', reveal());
  });
  return { cleanup: store.settled };
};
