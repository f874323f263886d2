import type { mainWindowBridge } from '../../bridge/mainWindow';
import type { ProjectResult } from '../../bridge/projects';
import { fileFailure } from '../files/failures';
import type { BridgeHandlers } from '../ipc/bridgeHandlers';
import type { ProductionLog } from '../logging/productionLog';
import { ProjectRefusal } from './projectFiles';
import type { ProjectStore } from './projectStore';

type Given = {
  bridge: BridgeHandlers<typeof mainWindowBridge>;
  store: ProjectStore;
  openFolder: (path: string) => void;
  log: Pick<ProductionLog, 'error'>;
};

export const registerProjectHandlers = ({ bridge, store, openFolder, log }: Given): void => {
  /** Whatever goes wrong is an answer. */
  const answered = async <Answer extends object>(
    label: string,
    done: Promise<Answer>,
  ): Promise<ProjectResult<Answer>> => {
    try {
      return { ok: true, ...(await done) };
    } catch (error) {
      if (error instanceof ProjectRefusal) return { ok: false, message: error.message, ...error.trouble };
      log.error('file', `projects:${label} failed: ${(error as Error).message || 'unknown error'}`);
      return { ok: false, message: fileFailure(error, 'The projects folder does not answer as it should.') };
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
    const reveal = async () => {
      const path = await store.folderToShow(folder);
      openFolder(path);
      return { path };
    };
    return answered('reveal', reveal());
  });
};
