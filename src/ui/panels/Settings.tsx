import type { ReactNode } from 'react';
import { Icon, type IconDrawing } from '../pictures/Icon';

type SettingProps = {
  name: ReactNode;
  note?: ReactNode;
  /** One control with its own label. */
  children: ReactNode;
};

/** A row with the name of a setting, a note, and its control at the end. */
export const Setting = ({ name, note, children }: SettingProps) => (
  <div className="setting">
    <div>
      <p>{name}</p>
      {note && <p className="note">{note}</p>}
    </div>
    {children}
  </div>
);

export type SettingsSection<Id extends string> = { id: Id; name: string; icon: IconDrawing };

type SettingsNavProps<Id extends string> = {
  title: string;
  titleId: string;
  sections: readonly SettingsSection<Id>[];
  current: Id;
  onOpen: (id: Id) => void;
};

/** The list of sections at the side of a large dialog. */
export const SettingsNav = <Id extends string>({ title, titleId, sections, current, onOpen }: SettingsNavProps<Id>) => (
  <nav className="settings__nav" aria-labelledby={titleId}>
    <h2 className="dialog__title" id={titleId}>
      {title}
    </h2>
    {sections.map(({ id, name, icon }) => (
      <button key={id} type="button" aria-current={id === current ? 'page' : undefined} onClick={() => onOpen(id)}>
        <Icon of={icon} />
        {name}
      </button>
    ))}
  </nav>
);
