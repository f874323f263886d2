import { ChevronDown } from 'lucide-react';
import { Icon, type MenuEntry, useMenu } from '../../../ui';
import { useRecordingMenuEntries } from '../../recording';
import { useStudio, useStudioActions } from '../../runtime';
import { useDeselectWhile } from './workspaceUi';

/** The production's scenes, and what is done with the production as a whole. */
export const SceneMenu = () => {
  const scenes = useStudio((state) => state.scenes);
  const activeScene = useStudio((state) => state.activeScene);
  const { setActiveScene } = useStudioActions();
  const entries: MenuEntry[] = scenes.map(({ id, name }) => ({
    label: name,
    isChecked: id === activeScene,
    isOneOfSeveral: true,
    onSelect: () => setActiveScene(id),
  }));
  const shown = scenes.find(({ id }) => id === activeScene)?.name ?? 'Main';
  const head = scenes.length === 0 && <p className="note">No scenes</p>;
  const { buttonProps, menu } = useMenu('Production scenes', [...entries, ...useRecordingMenuEntries()], head);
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
        <span className="cut">{shown}</span>
        <Icon of={ChevronDown} />
      </button>
      {menu}
    </>
  );
};
