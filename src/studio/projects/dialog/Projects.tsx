/*
 * Shows the projects dialog while the store says that it is open. The store's `current` project
 * switches the whole dialog: with one, it lists that project's presets and offers a way back;
 * without one, it lists all projects. Both views pass their name questions up to one state here,
 * which opens a second dialog beside the first.
 */
import './projects.css';
import { TriangleAlert } from 'lucide-react';
import { useMemo, useState } from 'react';
import { useStore } from '../../../store';
import { BackButton, Dialog, Icon } from '../../../ui';
import { useStudio } from '../../runtime';
import { useProjects } from '../createProjects';
import { missingSources } from '../missingSources';
import { MissingSources } from './MissingSources';
import { NameDialog, type NameQuestion } from './NameDialog';
import { PresetKeys, PresetList } from './PresetList';
import { ProjectKeys, ProjectList } from './ProjectList';

/**
 * Selects the four lists one by one, so the result is computed again only when one of them is
 * replaced, not on other studio changes.
 */
const useMissingSources = () => {
  const cameraSources = useStudio((state) => state.cameraSources);
  const screenShares = useStudio((state) => state.screenShares);
  const imageLayers = useStudio((state) => state.imageLayers);
  const mediaSources = useStudio((state) => state.mediaSources);
  return useMemo(
    () => missingSources({ cameraSources, screenShares, imageLayers, mediaSources }),
    [cameraSources, screenShares, imageLayers, mediaSources],
  );
};

/**
 * An error takes precedence over an info. The status paragraph stays in place even without text,
 * because screen readers announce changes most reliably in a live region that already exists.
 */
const Outcome = () => {
  const { error, info } = useStore(useProjects().store, (state) => state);
  if (error)
    return (
      <p className="projects__outcome" role="alert" data-tally="alert">
        <Icon of={TriangleAlert} />
        {error}
      </p>
    );
  return (
    <p className="projects__outcome" role="status">
      {info}
    </p>
  );
};

const ProjectsDialog = () => {
  const current = useStore(useProjects().store, (state) => state.current);
  const { closeProjects, closeProject } = useProjects().actions;
  const [nameQuestion, setNameQuestion] = useState<NameQuestion>();
  // Read from the canvas and not from `current`, so the missing sources show in both views.
  const missing = useMissingSources();

  return (
    <>
      <Dialog
        title={current?.manifest.name ?? 'Projects'}
        note={
          current
            ? 'The presets of this project.'
            : 'Save your canvas, mixer and output settings, and load them again later.'
        }
        headStart={current && <BackButton label="All projects" onClick={closeProject} />}
        closeLabel="Close projects"
        className="projects"
        bodyClassName="projects__body"
        onClose={closeProjects}
        foot={
          current ? (
            <PresetKeys project={current} onAskName={setNameQuestion} />
          ) : (
            <ProjectKeys onAskName={setNameQuestion} />
          )
        }
      >
        <Outcome />
        {missing.length > 0 && <MissingSources missing={missing} />}
        {current ? <PresetList project={current} onAskName={setNameQuestion} /> : <ProjectList />}
      </Dialog>
      {nameQuestion && <NameDialog question={nameQuestion} onClose={() => setNameQuestion(undefined)} />}
    </>
  );
};

/**
 * Closing unmounts the dialog, which also drops a name question that is still open.
 */
export const Projects = () => useStore(useProjects().store, ({ isOpen }) => isOpen) && <ProjectsDialog />;
