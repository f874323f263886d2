/*
 * Shows the presets of the open project with a menu for each, and the two buttons that rename the
 * project or save a new preset. Loading, saving over and deleting first put up a question, whose
 * confirmation runs the function stored with it. Names are asked for through the caller's
 * onAskName. Outcomes are not handled here: the actions write them to the projects store, from
 * which the list takes the busy flag and the selection.
 */
import { Copy, Download, LayoutDashboard, Pencil, Save, Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { PresetEntry } from '../../../../bridge/media/projects';
import { useStore } from '../../../store';
import { AppModal, Button, EmptyState, MenuButton, Row, RowKeys } from '../../../ui';
import { useStudio } from '../../runtime';
import { type OpenProject, useProjects } from '../createProjects';
import { projectEditedLabel } from './labels';
import type { NameQuestion } from './NameDialog';

/**
 * Added to the save texts only while the canvas has at least one web source.
 */
const HOLDS_ADDRESSES =
  'The preset also saves the addresses of your web overlays. Some open without a password for anyone who has the project.';
const STAYS_BEHIND = 'Not in it: other scenes, guests, planned times, fonts, and the files of films and sounds.';
/** Said in time: a rehearsal loads every preset, and the show then refuses them all. */
const LOADS_OFF_AIR =
  'No preset can be loaded during a show. Before it begins, load each one that you need into a scene of its own. The mixer and the output settings are then those of the last one.';

/**
 * `run` already holds the preset it is for, so one modal can serve loading, saving over and
 * deleting.
 */
type Question = { title: string; text: string; accept: string; isDanger?: boolean; run: () => unknown };
type PresetListProps = { project: OpenProject; onAskName: (question: NameQuestion) => void };

/**
 * Words that fit into the middle of a sentence. If no scene has the active id, the general "your
 * canvas" is used.
 */
const useCanvasName = () =>
  useStudio(({ scenes, activeScene }) => {
    const scene = scenes.find(({ id }) => id === activeScene);
    return scene ? `the scene “${scene.name}”` : 'your canvas';
  });

/**
 * Empty without web sources; inSentences() then drops it.
 */
const useWarning = () => (useStudio(({ webSources }) => webSources.length > 0) ? HOLDS_ADDRESSES : '');

/**
 * Joins the parts that apply: "A.", false, "" and "B." give "A. B." with a single space.
 */
const inSentences = (...sentences: (string | false)[]): string => sentences.filter(Boolean).join(' ');

/**
 * Both buttons only ask for a name and are disabled while an operation runs. The name dialog then
 * calls the action.
 */
export const PresetKeys = ({ project, onAskName }: PresetListProps) => {
  const busy = useStore(useProjects().store, (state) => state.busy);
  const { renameProject, savePreset } = useProjects().actions;
  const warning = useWarning();
  const canvas = useCanvasName();
  const rename = () =>
    onAskName({
      title: 'Rename project',
      label: 'Project name',
      accept: 'Rename',
      name: project.manifest.name,
      onName: renameProject,
    });
  const save = () =>
    onAskName({
      title: 'Save preset',
      label: 'Preset name',
      accept: 'Save',
      hint: inSentences(`Saves ${canvas}, the mixer and the output settings.`, STAYS_BEHIND, warning),
      // Passes no preset id, so this saves a new preset, and the action refuses a name that is
      // already taken.
      onName: (typed) => savePreset(typed),
    });
  return (
    <>
      <Button icon={Pencil} disabled={busy} onClick={rename}>
        Rename project
      </Button>
      <Button kind="main" icon={Save} disabled={busy} onClick={save}>
        Save preset
      </Button>
    </>
  );
};

/** The presets of one project. */
export const PresetList = ({ project, onAskName }: PresetListProps) => {
  const { busy, selectedPresetId } = useStore(useProjects().store, (state) => state);
  const actions = useProjects().actions;
  // Undefined means that no confirmation is shown.
  const [question, setQuestion] = useState<Question>();
  const warning = useWarning();
  const canvas = useCanvasName();
  const isRecording = useStudio((state) => state.isRecordingLocal);
  const { name: projectName, presets } = project.manifest;

  const load = ({ id, name }: PresetEntry) => {
    // Asked before the question appears, so the operator does not confirm something that would be
    // refused. loadPreset tests again, because a show can begin while the question is open.
    if (!actions.mayLoadPreset()) return;
    setQuestion({
      title: 'Load preset?',
      text: inSentences(
        `“${name}” replaces ${canvas}, the mixer and the output settings. You cannot undo this.`,
        isRecording && 'Your recording keeps its sound and its format.',
        LOADS_OFF_AIR,
      ),
      accept: 'Load preset',
      run: () => actions.loadPreset(id),
    });
  };
  // Replaces the content under the same id. The text repeats the overlay warning, as this writes
  // their addresses too.
  const saveOver = ({ id, name }: PresetEntry) =>
    setQuestion({
      title: 'Save over preset?',
      text: inSentences(`What is saved in “${name}” is replaced by ${canvas}.`, warning),
      accept: 'Save over',
      // The present name goes along with the id, so the preset keeps its name.
      run: () => actions.savePreset(name, id),
    });
  // Marked as dangerous, which gives the accept button its danger style.
  const remove = ({ id, name }: PresetEntry) =>
    setQuestion({
      title: 'Delete preset?',
      text: `“${name}” will be removed from “${projectName}”. This cannot be undone.`,
      accept: 'Delete preset',
      isDanger: true,
      run: () => actions.deletePreset(id),
    });
  const rename = ({ id, name }: PresetEntry) =>
    onAskName({
      title: 'Rename preset',
      label: 'Preset name',
      accept: 'Rename',
      name,
      // The id is bound here, since the name dialog knows only the typed text.
      onName: (typed) => actions.renamePreset(id, typed),
    });

  return (
    <>
      {presets.length === 0 && (
        <EmptyState
          icon={LayoutDashboard}
          title="No presets yet"
          text="Save your canvas, mixer and output settings to load them again later."
        />
      )}
      <ul aria-label="Presets">
        {presets.map((preset) => (
          <Row
            key={preset.id}
            icon={LayoutDashboard}
            name={preset.name}
            more={projectEditedLabel(preset.updatedAt)}
            isSelected={preset.id === selectedPresetId}
            isDisabled={busy}
            onSelect={() => load(preset)}
          >
            <RowKeys>
              <MenuButton
                label={`Preset actions for ${preset.name}`}
                entries={[
                  { label: 'Load', icon: Download, isDisabled: busy, onSelect: () => load(preset) },
                  { label: 'Save over', icon: Save, isDisabled: busy, onSelect: () => saveOver(preset) },
                  'line',
                  { label: 'Rename', icon: Pencil, isDisabled: busy, onSelect: () => rename(preset) },
                  {
                    label: 'Duplicate',
                    icon: Copy,
                    isDisabled: busy,
                    // Needs no question, as it overwrites nothing. The promise can be ignored:
                    // run() catches a failure and puts it in the store.
                    onSelect: () => void actions.duplicatePreset(preset.id),
                  },
                  'line',
                  { label: 'Delete', icon: Trash2, isDanger: true, isDisabled: busy, onSelect: () => remove(preset) },
                ]}
              />
            </RowKeys>
          </Row>
        ))}
      </ul>
      {question && (
        <AppModal
          open
          title={question.title}
          text={question.text}
          acceptText={question.accept}
          declineText="Cancel"
          acceptKind={question.isDanger ? 'danger' : 'main'}
          onConfirm={() => {
            // Takes the modal away before the operation starts. `question` is still the value of
            // this render, so its function can be called after the reset.
            setQuestion(undefined);
            question.run();
          }}
          onCancel={() => setQuestion(undefined)}
        />
      )}
    </>
  );
};
