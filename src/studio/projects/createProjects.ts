/*
 * Keeps the state of the projects dialog in a small store and offers the actions that change it,
 * from creating a project to loading one of its presets. Most actions go through one runner, which
 * lets a single operation run at a time, turns a thrown error into text in the store and merges
 * the result at the end. Manifests and presets that come back from the desktop host are checked
 * before use. Loading a preset fits its sources to this computer and to what is running now, then
 * hands the caller one patch. A watcher on the studio store brings the dialog back after a missing
 * source was fixed.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { ProjectListEntry, ProjectManifest, ProjectResult } from '../../../bridge/media/projects';
import { fieldsOf, textOf } from '../../../bridge/reading';
import { loadableAddress, localMediaUrl } from '../../config/localMedia';
import { createStore, patch, type Store, watchFields } from '../../store';
import { heldCompositions, type Shown } from '../capture';
import { listOf, orderedLayerIds, orderWithGuests, type UnknownRecord } from '../composition';
import {
  createArea,
  isAtWork,
  isBroadcasting,
  isContributing,
  isHoldingWebinar,
  type Notices,
  type StudioState,
} from '../runtime';
import { type MissingSource, missingSources } from './missingSources';
import { presetToWorkspacePatch, refuseTooManyLayers, workspaceToPortablePreset } from './presetCanvas';
import { assetsOfPreset } from './presetFiles';
import { inputsToAdd, withMixOf } from './presetMix';
import { withFileChosenHere, withOwnSources, withRunningPages, withRunningScreens } from './presetSources';
import {
  type Checked,
  checkPreset,
  checkProjectManifest,
  makePresetRecord,
  newPresetId,
  newProjectManifest,
  sanitizeProjectName,
} from './records';
import type { WorkspacePatch } from './workspacePatch';

/**
 * The folder identifies the project in host calls. The manifest has passed checkProjectManifest,
 * because projectOf() builds these objects.
 */
export type OpenProject = { folder: string; manifest: ProjectManifest };
export type ProjectsState = {
  isOpen: boolean;
  /** The projects have been listed once. */
  ready: boolean;
  /** An operation is running, and no other one can start. */
  busy: boolean;
  /** Newest first. */
  projects: ProjectListEntry[];
  /**
   * Null until a project is opened, and null again when a new listing no longer contains its
   * folder.
   */
  current: OpenProject | null;
  /** The preset that was last saved, loaded or copied. */
  selectedPresetId: string;
  /**
   * Empty when there is nothing to report. It can be set after a success too: savePreset fills it
   * when the preset was saved but some assets could not be read.
   */
  error: string;
  info: string;
};

/**
 * Used both for broadcasting and for contributing to a show; see whyNotLoaded().
 */
const LIVE_MESSAGE =
  'Stop the live stream before loading a preset. A preset replaces the whole workspace, including screen and camera sources, which cannot be swapped safely while you are on air.';
const WEBINAR_MESSAGE =
  'End the webinar before loading a preset. A preset replaces the whole workspace, and everybody in the room would see that.';

/**
 * The bridge with its optional members taken as present, so that operations can call them without
 * a check of their own.
 */
type Host = Required<NonNullable<VarNeloBridge['projects']>>;
type Given = {
  host: VarNeloBridge['projects'];
  store: Store<StudioState>;
  /** The state with current values from running services, such as the position of a clip. */
  stateToSave?: () => StudioState;
  /** Reads a saved production as at a start of the Studio. */
  restoredWorkspace: (saved: UnknownRecord) => StudioState;
  /**
   * Has to update the studio store before it returns: loadPreset reads the missing sources from
   * the store right after this call.
   */
  applyWorkspace: (patch: WorkspacePatch) => void;
  onAir: () => Shown;
  isFileThere?: (filePath: string) => Promise<boolean>;
  /** For a failure after the dialog was closed. */
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

/**
 * Requests a single byte, so that a long film is not transferred just to learn whether it exists.
 * A partial answer (206) counts as ok like a full one (200). A request that fails gives false
 * instead of rejecting, so callers need no catch.
 */
const canBeLoaded = (filePath: string): Promise<boolean> =>
  fetch(loadableAddress(localMediaUrl(filePath)), { headers: { Range: 'bytes=0-0' } }).then(
    ({ ok }) => ok,
    () => false,
  );

/**
 * Unwraps a host answer or throws its message, with the usual text for an empty one. If a copy was
 * kept, a second sentence follows, so the first must end in exactly one full stop: both "Bad file"
 * and "Bad file." become "Bad file. A copy of…".
 */
const taken = <Fields>(answer: ProjectResult<Fields>, usual: string): Fields => {
  if (answer.ok) return answer;
  const told = answer.message || usual;
  if (!answer.quarantinedTo) throw new Error(told);
  throw new Error(`${told.replace(/\.?$/, '.')} A copy of the unreadable file was kept at ${answer.quarantinedTo}.`);
};
/**
 * Returns the checked value, or throws one message with all the errors joined: "a" and "b" read
 * "…is not valid: a; b".
 */
const checked = <Value>(kind: 'project' | 'preset', file: Checked<Value>): Value => {
  if ('value' in file) return file.value;
  throw new Error(`This ${kind} file is not valid: ${file.errors.join('; ')}`);
};
const nameTaken = (name: string): string => `A project named "${name}" already exists.`;
const presetNameTaken = (name: string): string =>
  `A preset named "${name}" already exists. To replace it, choose “Save over” in its menu.`;
const named = (names: readonly string[]): string => names.map((name) => `"${name}"`).join(', ');

/** Manages the operator's projects, saves the canvas as a preset, and loads presets. */
export const createProjects = ({
  host,
  store,
  stateToSave = store.getState,
  restoredWorkspace,
  applyWorkspace,
  onAir,
  isFileThere = canBeLoaded,
  notices,
  addLog,
}: Given) => {
  const projects = createStore<ProjectsState>({
    isOpen: false,
    ready: false,
    busy: false,
    projects: [],
    current: null,
    selectedPresetId: '',
    error: '',
    info: '',
  });
  // Sends one request to the host and returns its fields, or throws a text that the operator can
  // read. An EXISTS answer gets the caller's own wording, which must be tested before taken()
  // throws the general one. Callers that give no such wording fall through to taken().
  const call = async <Fields>(
    ask: (host: Host) => Promise<ProjectResult<Fields>>,
    usual: string,
    whenNameIsTaken?: string,
  ): Promise<Fields> => {
    // Tested per request and not at creation, so the store and the watcher below also work without
    // the desktop bridge.
    if (!host) throw new Error('Projects are only available in the desktop app.');
    const answer = await ask(host as Host);
    if (!answer.ok && answer.code === 'EXISTS' && whenNameIsTaken) throw new Error(whenNameIsTaken);
    return taken(answer, usual);
  };
  // Throws if no project is open. The actions call it inside run(), which turns the error into the
  // dialog's message.
  const opened = (): OpenProject => {
    const { current } = projects.getState();
    if (!current) throw new Error('Open a project first.');
    return current;
  };
  const projectOf = (folder: string, manifest: unknown): OpenProject => ({
    folder,
    manifest: checked('project', checkProjectManifest(manifest)),
  });

  // Reads the list again and drops the current project if its folder is gone. The current project
  // is read after the request, so it is the one open by then. Only folders are compared: the
  // manifest in the store is not refreshed here.
  const list = async () => {
    const listed = await call((asked) => asked.list(), 'Could not list projects.');
    const { current } = projects.getState();
    const isThere = listed.projects.some(({ folder }) => folder === current?.folder);
    patch(projects, { ready: true, projects: listed.projects, current: isThere ? current : null });
  };

  const read = async (folder: string): Promise<OpenProject> => {
    const { manifest } = await call((asked) => asked.open(folder), 'Could not open the project.');
    return projectOf(folder, manifest);
  };

  /** Runs one operation at a time, and returns true if it succeeded. Its result is stored when it has ended. */
  const run = async (operation: () => Promise<Partial<ProjectsState>>): Promise<boolean> => {
    // The flag is tested and set with no await in between, so two quick clicks cannot both start.
    // The refused call returns false and leaves the messages of the running one alone.
    if (projects.getState().busy) return false;
    patch(projects, { busy: true, error: '', info: '' });
    try {
      const result = await operation();
      // busy comes after the spread, so no result can keep the lock closed.
      patch(projects, { ...result, busy: false });
      return true;
    } catch (failure) {
      const { message } = failure as Error;
      addLog(`[projects] ${message}`);
      // The operator may have moved or deleted folders.
      await list().catch(() => {});
      // Written after the list was read, so the lock holds until then. A failure of that reading
      // is swallowed above, and the operator sees the error that came first.
      patch(projects, { busy: false, error: message, info: '' });
      if (!projects.getState().isOpen) notices.showNoticeModal({ title: 'Projects', text: message });
      return false;
    }
  };
  /** Stores a change that has been made, even if the list cannot be read again. */
  const changed = async (result: Partial<ProjectsState>): Promise<Partial<ProjectsState>> => {
    // Must come before the listing. If a rename moves folder A to B, list() would not find A any
    // more and would drop the open project; with B already stored it is found.
    patch(projects, result);
    await list().catch(() => {});
    // Empty because the result is already in the store. If run() merged it a second time, it could
    // bring back a project that the listing has just dropped.
    return {};
  };

  // Gives the reason why no preset may be loaded now, or undefined if one may. It reads the state
  // at each call, and the live message wins over the webinar one if both apply.
  const whyNotLoaded = (): string | undefined => {
    const state = store.getState();
    if (isBroadcasting(state) || isContributing(state)) return LIVE_MESSAGE;
    return isHoldingWebinar(state) ? WEBINAR_MESSAGE : undefined;
  };
  // The throwing form, for use inside run().
  const refuseLive = () => {
    const reason = whyNotLoaded();
    if (reason) throw new Error(reason);
  };

  // Swaps a saved clip for the match that withFileChosenHere finds, but only if the saved path
  // cannot be loaded on this computer. A path that works is kept. Clips without a match cause no
  // file request, as the match is looked up first.
  const withFilesChosenHere = async (workspace: UnknownRecord): Promise<UnknownRecord> => {
    const mediaSources = listOf(workspace.mediaSources).map(async (saved) => {
      const clip = fieldsOf(saved);
      const found = withFileChosenHere(clip, store.getState(), onAir().composition);
      return found && !(await isFileThere(textOf(clip.filePath))) ? found : saved;
    });
    // Promise.all keeps the order of the saved list, whichever check ends first.
    return { ...workspace, mediaSources: await Promise.all(mediaSources) };
  };
  // Sets the missing flag of each media source from a fresh check, replacing any flag it already
  // had. A patch without media sources gets an empty list.
  const withMissingFiles = async (loaded: WorkspacePatch): Promise<WorkspacePatch> => {
    const media = (loaded.mediaSources ?? []).map(async (source) => ({
      ...source,
      missing: !(await isFileThere(source.filePath ?? '')),
    }));
    return { ...loaded, mediaSources: await Promise.all(media) };
  };
  // Turns a saved workspace into a patch for this computer: the host is asked for the assets that
  // the preset needs, and their files go into the conversion. A preset without assets skips the
  // host request.
  const readForHere = async (folder: string, workspace: UnknownRecord): Promise<WorkspacePatch> => {
    const wanted = assetsOfPreset(workspace);
    const { files } =
      wanted.length > 0
        ? await call((asked) => asked.takeAssets(folder, wanted), 'Could not load the preset.')
        : { files: {} };
    return withMissingFiles(presetToWorkspacePatch(workspace, { files, restoredWorkspace }));
  };

  /** The missing source that the operator is fixing in its own dialog. The projects dialog opens again afterwards. */
  let fixing: { id: string; sceneId: string } | undefined;
  // Waits for the source in `fixing` to leave the missing list. With nothing being fixed it
  // returns at once, so ordinary edits to sources never open the dialog.
  const stop = watchFields(store, ['cameraSources', 'screenShares', 'imageLayers', 'mediaSources'], (state) => {
    if (!fixing) return;
    const { id, sceneId } = fixing;
    const missing = missingSources(state);
    // During a show, or if the operator has opened another scene, the dialog stays closed and out of their way.
    const isOtherScene = state.activeScene !== sceneId;
    // Still missing in the same scene, so some other source changed, or this one only in part.
    // Keep waiting.
    if (!isOtherScene && missing.some(({ source }) => source.id === id)) return;
    // Forgotten before the dialog opens, so that one fix brings it back at most once.
    fixing = undefined;
    // The dialog returns only if there is more to fix. With two missing sources, fixing the first
    // opens it again, and fixing the second leaves it closed.
    if (!isOtherScene && missing.length > 0 && !isAtWork(state)) patch(projects, { isOpen: true });
  });

  // Undefined if no project is open or the id is not in its manifest.
  const presetName = (presetId: string) =>
    projects.getState().current?.manifest.presets.find(({ id }) => id === presetId)?.name;

  return {
    store: projects,
    actions: {
      // Shows the dialog before the list has arrived. If another operation is running, the dialog
      // still opens, but nothing is read again.
      openProjects: () => {
        patch(projects, { isOpen: true });
        return run(async () => {
          await list();
          // A colleague may have saved another preset in it.
          const { current } = projects.getState();
          // Read from the store after list(), which may have dropped the project. Without one
          // there is nothing to read again.
          return current ? { current: await read(current.folder) } : {};
        });
      },
      // Does not stop a running operation. If that fails later, run() shows a notice instead.
      closeProjects: () => patch(projects, { isOpen: false }),
      closeProject: () => patch(projects, { current: null, selectedPresetId: '', error: '', info: '' }),
      /** Closes the projects dialog, so that the caller can open the one that fixes this source. */
      fixMissing: ({ source }: MissingSource) => {
        // The scene is kept with the source, because the watcher gives up once another scene is
        // active.
        fixing = { id: source.id, sceneId: store.getState().activeScene };
        patch(projects, { isOpen: false });
      },

      createProject: (typed: string) =>
        run(async () => {
          // The cleaned name is used for the request, the manifest and the messages, so they
          // cannot differ.
          const name = sanitizeProjectName(typed);
          const { folder, manifest } = await call(
            (asked) => asked.create(name, newProjectManifest(name)),
            'Could not create the project.',
            nameTaken(name),
          );
          addLog(`[projects] created "${name}"`);
          const current = projectOf(folder, manifest);
          return changed({ current, selectedPresetId: '', info: `Created "${name}".` });
        }),
      openProject: (folder: string) =>
        run(async () => {
          // The selection is cleared, as it named a preset of the project that was open before.
          return { current: await read(folder), selectedPresetId: '' };
        }),
      renameProject: (typed: string) =>
        run(async () => {
          const name = sanitizeProjectName(typed);
          const before = opened().folder;
          const { folder, manifest } = await call(
            (asked) => asked.rename(before, name, name),
            'Could not rename the project.',
            nameTaken(name),
          );
          // Takes the folder from the answer, since later requests must use the project's place
          // after the rename.
          return changed({ current: projectOf(folder, manifest), info: `Renamed to "${name}".` });
        }),
      revealProject: (folder: string) =>
        run(async () => {
          await call((asked) => asked.reveal(folder), 'Could not reveal the project folder.');
          return { info: 'Opened the project folder.' };
        }),

      /** Saves over the preset with this id, or as a new one. */
      savePreset: (typed: string, presetId?: string) =>
        run(async () => {
          const { folder, manifest } = opened();
          // A name of nothing but spaces becomes "Preset".
          const name = typed.trim() || 'Preset';
          // Only a new preset is tested. One that is saved over would find its own name in the
          // manifest and be refused.
          if (!presetId && manifest.presets.some((preset) => preset.name === name))
            throw new Error(presetNameTaken(name));
          // Refused before the host is asked, so nothing has been written by then.
          refuseTooManyLayers(store.getState());
          const { workspace, assets } = workspaceToPortablePreset(stateToSave());
          // Undefined for a new preset, whose record then gets no createdAt from here. Saving over
          // passes on the first creation time.
          const before = manifest.presets.find(({ id }) => id === presetId);
          const id = presetId ?? newPresetId();
          const preset = makePresetRecord({ id, name, workspace, ...(before && { createdAt: before.createdAt }) });
          const saved = await call((asked) => asked.savePreset(folder, preset, assets), 'Could not save the preset.');
          addLog(`[projects] saved preset "${name}" with ${assets.length} portable asset(s)`);
          // With 5 assets of which 2 were unreadable, the text says "3 assets".
          const count = assets.length - saved.unreadable.length;
          const info = `Saved "${name}" (${count} asset${count === 1 ? '' : 's'} in the project folder).`;
          // The preset itself was saved, so this is no failure: run() returns true and the name
          // dialog closes. The message repeats the success and names the assets that are not in
          // it.
          const error =
            saved.unreadable.length > 0 ? `${info} These could not be read: ${named(saved.unreadable)}.` : '';
          return changed({ current: projectOf(folder, saved.manifest), selectedPresetId: id, info, error });
        }),
      /** Whether a preset can be loaded now. If not, the dialog says why. Ask this before the operator has to confirm. */
      mayLoadPreset: (): boolean => {
        // Runs outside run(), so it takes no lock. With no reason, the empty text also clears an
        // older error.
        const error = whyNotLoaded() ?? '';
        patch(projects, { error, info: '' });
        return error === '';
      },
      loadPreset: (presetId: string) =>
        run(async () => {
          const { folder } = opened();
          refuseLive();
          // Remembered so that they can be compared after the awaits below, during which the
          // operator can go on working.
          const { system, activeScene } = store.getState();
          const { preset } = await call((asked) => asked.loadPreset(folder, presetId), 'Could not load the preset.');
          // The name is only for the messages; the rest carries the workspace.
          const { name, ...checkedPreset } = checked('preset', checkPreset(preset));
          refuseTooManyLayers(checkedPreset.workspace);
          // Files are settled first, and withOwnSources then works on that result. Both take the
          // studio state at their own moment.
          const found = await withFilesChosenHere(checkedPreset.workspace);
          const workspace = withOwnSources(found, store.getState(), onAir().composition);
          const loaded = await readForHere(folder, workspace);
          // A broadcast may have begun meanwhile.
          refuseLive();
          // Read after the last await. Nothing waits between here and applyWorkspace, so the
          // guests, title and running sources merged below belong to the very state that is
          // replaced.
          const state = store.getState();
          if (state.system !== system || state.activeScene !== activeScene)
            throw new Error(
              `"${name}" was not loaded: you opened another scene meanwhile. Load it again to use it here.`,
            );
          const isGuest = (id: string) => state.remoteSources.some((guest) => guest.id === id);
          // A preset that names no orientation is ordered for the one in use.
          const orientation = loaded.quality?.orientation ?? state.orientation;
          // What follows the spread of `loaded` wins over the preset: the order with guests, a
          // stream title that is not blank, the mix, and pages and screens matched with running
          // ones. If the current title is blank, whatever the preset brings for it stays.
          applyWorkspace({
            ...loaded,
            // A preset contains no guests. Those on the canvas stay.
            layerOrder: orderWithGuests({ ...loaded, orientation }, orderedLayerIds(state).filter(isGuest)),
            ...(state.streamTitle.trim() && { streamTitle: state.streamTitle }),
            ...withMixOf(state, workspace),
            webSources: withRunningPages(
              loaded.webSources ?? [],
              heldCompositions(state, onAir()).flatMap(({ webSources = [] }) => webSources),
            ),
            screenShares: withRunningScreens(loaded.screenShares ?? [], state.screenShares),
          });
          // Taken from the store after the patch, so it describes the canvas as it is now.
          const missing = missingSources(store.getState()).map(({ kind }) => kind);
          // Counts sources of the given kinds: screen, image and media make 1 screen, 0 cameras
          // and 2 assets.
          const count = (...kinds: string[]) => missing.filter((kind) => kinds.includes(kind)).length;
          addLog(
            `[projects] loaded preset "${name}" - ${count('screen')} screen(s) and ${count('camera')} camera(s) need selecting, ${count('image', 'media')} asset(s) missing`,
          );
          const inputs = inputsToAdd(state, workspace);
          // The plain "Loaded" is left out while sources are missing. If no mixer input is named
          // either, the info is empty.
          const told = [
            missing.length === 0 && `Loaded "${name}".`,
            inputs.length > 0 && `Not in the mixer yet: ${named(inputs)}. Choose “Add input” there.`,
          ];
          return { selectedPresetId: presetId, info: told.filter(Boolean).join(' ') };
        }),
      renamePreset: (presetId: string, name: string) =>
        run(async () => {
          const { folder } = opened();
          const { manifest } = await call(
            (asked) => asked.renamePreset(folder, presetId, name.trim()),
            'Could not rename the preset.',
          );
          // Names no selectedPresetId, so the selection stays as it was.
          return { current: projectOf(folder, manifest), info: `Renamed to "${name.trim()}".` };
        }),
      duplicatePreset: (presetId: string) =>
        run(async () => {
          const { folder } = opened();
          // The id is made here and not by the host, so the copy can be selected afterwards. A
          // preset "Show" gives "Show copy".
          const newId = newPresetId();
          const newName = `${presetName(presetId) ?? 'Preset'} copy`;
          const { manifest } = await call(
            (asked) => asked.duplicatePreset(folder, presetId, newId, newName),
            'Could not duplicate the preset.',
          );
          return changed({ current: projectOf(folder, manifest), selectedPresetId: newId, info: 'Duplicated.' });
        }),
      deletePreset: (presetId: string) =>
        run(async () => {
          const { folder } = opened();
          const { manifest } = await call(
            (asked) => asked.deletePreset(folder, presetId),
            'Could not delete the preset.',
          );
          // The selection is cleared whichever preset was deleted.
          return changed({ current: projectOf(folder, manifest), selectedPresetId: '', info: 'Preset deleted.' });
        }),
    },
    dispose: stop,
  };
};
/**
 * Inferred from the return value, so a new action needs no second declaration.
 */
export type Projects = ReturnType<typeof createProjects>;
export const useProjects = createArea<Projects>('projects');
