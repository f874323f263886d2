/*
 * Draws the view of all projects: a button that starts a new one, and a searchable list to open or
 * reveal those that exist. Both parts read the store from `useProjects` and change it only through
 * its actions. The search text is local state, so it narrows the rows without touching the store.
 * While the store is busy, the button, the rows and their menu entries are disabled, but the
 * search field stays usable.
 */
import { Folder, FolderOpen, FolderPlus, FolderSearch, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { useStore } from '../../../store';
import { searchable } from '../../../typedText';
import { Button, EmptyState, MenuButton, Row, RowKeys, Spinner, TextField } from '../../../ui';
import { useProjects } from '../createProjects';
import { projectEditedLabel, projectMetaLabel } from './labels';
import type { NameQuestion } from './NameDialog';

export const ProjectKeys = ({ onAskName }: { onAskName: (question: NameQuestion) => void }) => {
  const busy = useStore(useProjects().store, (state) => state.busy);
  const { createProject } = useProjects().actions;
  // Creates nothing by itself: it hands the question to the parent, and `createProject` travels
  // along as `onName`.
  const create = () =>
    onAskName({
      title: 'New project',
      label: 'Project name',
      accept: 'Create project',
      hint: 'Your canvas does not change. Press "Save preset" next to save it in the project.',
      onName: createProject,
    });
  return (
    <Button kind="main" icon={FolderPlus} disabled={busy} onClick={create}>
      New project
    </Button>
  );
};

export const ProjectList = () => {
  const { ready, busy, projects } = useStore(useProjects().store, (state) => state);
  const { openProject, revealProject } = useProjects().actions;
  const [search, setSearch] = useState('');
  const wanted = searchable(search.trim());
  // Names and search text pass through the same `searchable`, so they are compared in one form.
  // The search is trimmed first, so a stray space at either end does not hide a match.
  const shown = projects.filter(({ name }) => searchable(name).includes(wanted));

  // The spinner shows only before the list is ready, so later work does not bring it back. The
  // empty message waits for `ready`, or it would claim that there are no projects while they still
  // load.
  return (
    <>
      <TextField
        label="Search projects"
        hideLabel
        type="search"
        placeholder="Search projects"
        className="projects__search"
        value={search}
        onChange={setSearch}
      />
      {!ready && busy && (
        <p className="projects__loading note" role="status">
          <Spinner /> Loading local projects…
        </p>
      )}
      {ready && shown.length === 0 && (
        <EmptyState
          icon={wanted ? FolderSearch : Folder}
          text={wanted ? 'No projects match this search.' : 'No projects yet. Create one to save your canvas.'}
        />
      )}
      <ul aria-label="Projects">
        {shown.map((project) => {
          // The folder identifies a project, as row key and in both actions, so two projects may
          // share a name.
          const { folder, name, unreadable, updatedAt } = project;
          const open = () => void openProject(folder);
          // An unreadable project gets a warning but can still be selected, since only `busy`
          // disables the row.
          return (
            <Row
              key={folder}
              icon={unreadable ? TriangleAlert : Folder}
              name={name}
              more={`${unreadable ? 'Project needs attention' : projectEditedLabel(updatedAt)} · ${projectMetaLabel(project)}`}
              tally={unreadable && 'alert'}
              isDisabled={busy}
              onSelect={open}
            >
              <RowKeys>
                <MenuButton
                  label={`Project actions for ${name}`}
                  entries={[
                    { label: 'Open', icon: FolderOpen, isDisabled: busy, onSelect: open },
                    {
                      label: 'Reveal in folder',
                      icon: FolderSearch,
                      isDisabled: busy,
                      onSelect: () => void revealProject(folder),
                    },
                  ]}
                />
              </RowKeys>
            </Row>
          );
        })}
      </ul>
    </>
  );
};
