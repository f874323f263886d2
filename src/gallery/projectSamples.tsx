/*
 * Shows the projects dialog twice: as a list with an unreadable project, and with a project open
 * and one of its presets selected. `Sample` puts a ready-made store in place of the projects
 * service and renders the real `Projects` on it. Ages are given in minutes before now, so the
 * dialog shows the same ages whenever the page is loaded.
 */
import { useState } from 'react';
import type { ProjectListEntry } from '../../bridge/media/projects';
import { createStore } from '../store';
import { Projects, useProjects } from '../studio/projects';
import type { ProjectsState } from '../studio/projects/createProjects';
import { StudioRuntimeProvider, type StudioState } from '../studio/runtime';
import { createSampleRuntime } from './sampleStudio';

const MINUTE = 60_000;
/**
 * `Date.now()` is read when the module loads, so 180 minutes means three hours before that moment.
 */
const project = (folder: string, minutes: number, presetCount: number): ProjectListEntry => ({
  folder,
  name: folder,
  presetCount,
  createdAt: 0,
  schemaVersion: 1,
  updatedAt: Date.now() - minutes * MINUTE,
});
/**
 * The last entry is spread first and then overwritten, so its `updatedAt` is 0 and not the time
 * that `project` worked out.
 */
const PROJECTS: ProjectListEntry[] = [
  project('Harbour Nights', 4, 3),
  project('Morning talk', 180, 1),
  { ...project('Summer fair', 0, 0), updatedAt: 0, unreadable: true, corrupt: true },
];
const preset = (id: string, name: string, minutes: number) => ({
  id,
  name,
  file: '',
  createdAt: 0,
  updatedAt: Date.now() - minutes * MINUTE,
});

type SampleProps = { projects: Partial<ProjectsState>; state?: Partial<StudioState> };

const Sample = ({ projects, state = {} }: SampleProps) => {
  const [runtime] = useState(() =>
    createSampleRuntime(state, (standIn) => {
      const closed = { busy: false, current: null, selectedPresetId: '', error: '', info: '' };
      // The order matters: the sample's own values come last and replace the defaults, such as
      // `current` or `error`.
      const store = createStore({ ...closed, isOpen: true, ready: true, projects: PROJECTS, ...projects });
      standIn(useProjects, { store, actions: {} });
    }),
  );
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <Projects />
    </StudioRuntimeProvider>
  );
};

export const AllProjects = () => (
  <Sample
    projects={{
      error:
        'The project file could not be read: Unexpected end of JSON input A copy of the unreadable file was kept at Summer fair/corrupt/project.json.1.bak.',
    }}
  />
);

const place = { x: 0, y: 0, w: 960, h: 540 };
/**
 * The folder and the three presets match the first entry of `PROJECTS`, and `selectedPresetId`
 * must be the id of one of them. The ages span 4 minutes, 50 minutes and just over two days. The
 * camera and the screen share in the state still wait for a choice of device.
 */
export const LoadedPreset = () => (
  <Sample
    projects={{
      selectedPresetId: 'evening',
      current: {
        folder: 'Harbour Nights',
        manifest: {
          projectSchemaVersion: 1,
          id: '',
          name: 'Harbour Nights',
          createdAt: 0,
          updatedAt: 0,
          assets: [],
          presets: [preset('evening', 'Evening', 4), preset('break', 'Interval', 50), preset('end', 'Credits', 2900)],
        },
      },
    }}
    state={{
      cameraSources: [
        { ...place, id: 'c', name: 'Camera 1', deviceId: '', deviceLabel: 'Stage left', waitsForChoice: true },
      ],
      screenShares: [{ ...place, id: 's', name: 'Slides', waitsForChoice: true }],
      imageLayers: [{ ...place, id: 'i', name: 'Sponsors.png', url: '' }],
    }}
  />
);
