/*
 * Draws the settings dialog: a navigation list beside the body of one section. The studio state
 * holds whether it is open and which section is wanted, and the table of sections supplies the
 * labels, icons and bodies. SettingsFrame handles only the layout and gets the body as children,
 * so it works without the studio state.
 */
import './settings.css';
import { type ReactNode, useId } from 'react';
import { DialogFrame, DialogHead, SettingsNav } from '../../ui';
import { useSettingsDialog, useStudio } from '../runtime';
import { type SettingsRow, settingsSections } from './settingsTable';

/**
 * Built once when the module loads; the ids are widened to string to match onOpen.
 */
const navigation = settingsSections.map(({ id, label, icon }) => ({ id: id as string, name: label, icon }));

type FrameProps = {
  section: Omit<SettingsRow, 'Body'>;
  onOpen: (id: string) => void;
  onClose: () => void;
  children: ReactNode;
};

/** A press outside the dialog does not close it, so that unsaved text is not lost. */
export const SettingsFrame = ({ section, onOpen, onClose, children }: FrameProps) => {
  // The base for two label ids: the plain one names the dialog, and the one ending in "-section"
  // names the open section.
  const id = useId();
  return (
    <DialogFrame className="settings-dialog" labelledBy={id} staysOnOutsidePress onClose={onClose}>
      <div className="settings">
        <SettingsNav title="Settings" titleId={id} sections={navigation} current={section.id} onOpen={onOpen} />
        <section className="settings__section" aria-labelledby={`${id}-section`}>
          <DialogHead
            id={`${id}-section`}
            title={section.label}
            note={section.description}
            closeLabel="Close settings"
            onClose={onClose}
          />
          <div key={section.id} className="dialog__body scroll">
            {children}
          </div>
        </section>
      </div>
    </DialogFrame>
  );
};

export const SettingsDialog = () => {
  const isOpen = useStudio((state) => state.settingsOpen);
  const wanted = useStudio((state) => state.settingsSection);
  const { closeSettings, setSettingsSection } = useSettingsDialog().actions;
  // Comes after the hooks, which must run in the same order on each render. While closed, the body
  // is unmounted and loses its local state.
  if (!isOpen) return null;
  // An id that is not in the table opens the first section.
  const section = settingsSections.find(({ id }) => id === wanted) ?? settingsSections[0];
  return (
    <SettingsFrame section={section} onOpen={setSettingsSection} onClose={closeSettings}>
      <section.Body />
    </SettingsFrame>
  );
};
