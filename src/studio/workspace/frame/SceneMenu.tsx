/*
 * Builds the production menu: the scenes first, then the recording entries, then the tools from
 * floatRows. A tool appears only if its row has a menu and its isOffered check, where there is
 * one, accepts the current state and capabilities. Choosing a scene makes it active, and choosing
 * a tool opens its surface.
 */
import { AudioLines, ChevronDown, Clapperboard } from 'lucide-react';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { Icon, type MenuEntry, useMenu } from '../../../ui';
import { useRecordingMenuEntries } from '../../recording';
import { useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';
import { useDeselectWhile, useStudioUi } from '../../selection';
import { useSourceDialogs } from '../../sources';
import { floatRows } from './surfaceTable';

/** Entries for the tools that open over the workspace. */
const useOperationsMenu = (): MenuEntry[] => {
  const capabilities = readStudioCapabilities();
  const { openSourceDialog } = useSourceDialogs().actions;
  const { openSurface } = useStudioUi();
  // Selects only the result, so that the menu is not rendered at every change of the state.
  const offered = useStudio((state) =>
    floatRows
      .filter(({ float: { menu } }) => menu && (menu.isOffered?.({ state, capabilities }) ?? true))
      .map(({ float }) => float.id)
      .join(),
  ).split(',');

  // Called once for each half of the tools. A missing isWorkflow counts as false, so such a tool
  // lands above the "Workflows" heading. The offered ids were joined with commas and split again,
  // so an id must not contain a comma.
  const entriesOf = (isWorkflow: boolean) =>
    floatRows.flatMap(({ float: { id, menu } }) =>
      menu && Boolean(menu.isWorkflow) === isWorkflow && offered.includes(id)
        ? { label: menu.label, icon: menu.icon, ...(menu.tag && { hint: menu.tag }), onSelect: () => openSurface(id) }
        : [],
    );
  return [
    'line',
    { label: 'Add audio input', icon: AudioLines, onSelect: () => openSourceDialog('audio-source') },
    ...entriesOf(false),
    { group: 'Workflows' },
    ...entriesOf(true),
  ];
};

/** So many would push the tools out of sight. */
const MANY_SCENES = 12;

/** Lists the scenes, and the tools for the whole production. */
export const SceneMenu = () => {
  const scenes = useStudio((state) => state.scenes);
  const activeScene = useStudio((state) => state.activeScene);
  const { setActiveScene } = useCanvas().actions;
  const { closeSurface } = useStudioUi();
  const choices: MenuEntry[] = scenes.map(({ id, name }) => ({
    label: name,
    isChecked: id === activeScene,
    isOneOfSeveral: true,
    // An open surface is closed before the scene changes, also when the chosen scene is already
    // the active one.
    onSelect: () => {
      closeSurface();
      setActiveScene(id);
    },
  }));
  // Eleven scenes are listed directly; from twelve on they move into a single "Scenes" submenu.
  const entries = choices.length < MANY_SCENES ? choices : [{ label: 'Scenes', icon: Clapperboard, entries: choices }];
  // Falls back to "Main" when no scene has the active id, which includes an empty list.
  const shown = scenes.find(({ id }) => id === activeScene)?.name ?? 'Main';
  const head = scenes.length === 0 && <p className="note">No scenes</p>;
  // Both calls are hooks and run on each render, whatever the number of scenes.
  const more = [...useRecordingMenuEntries(), ...useOperationsMenu()];
  const { buttonProps, menu } = useMenu('Production scenes', [...entries, ...more], head);
  useDeselectWhile(Boolean(menu));
  return (
    <>
      <button
        type="button"
        className="btn btn--quiet scene-button"
        aria-label="Select production scene"
        aria-description={shown}
        {...buttonProps}
      >
        <span className="cut" dir="auto">
          {shown}
        </span>
        <Icon of={ChevronDown} />
      </button>
      {menu}
    </>
  );
};
