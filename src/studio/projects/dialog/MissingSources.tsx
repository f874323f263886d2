/*
 * Lists the given missing sources and starts the repair that fits each kind. A press on a button
 * first records the source in the projects store, which also closes the projects dialog, and then
 * hands it to a reconnect function or a source dialog. The list comes from the caller, so a
 * repaired source leaves it only when the caller passes a new one.
 */
import { Image, Monitor, Video, Volume2 } from 'lucide-react';
import { Button, Row } from '../../../ui';
import { useCapture } from '../../capture';
import { reconnectCamera, reconnectScreen, useSourceDialogs } from '../../sources';
import { useProjects } from '../createProjects';
import type { MissingSource } from '../missingSources';

/**
 * `more` is the second line of a row, and `key` is the button text, which also begins the button's
 * spoken label.
 */
const KINDS = {
  camera: { icon: Video, more: 'Choose a camera input', key: 'Reconnect' },
  screen: { icon: Monitor, more: 'Choose a screen or window', key: 'Reconnect' },
  image: { icon: Image, more: 'The picture is missing', key: 'Choose picture' },
  media: { icon: Volume2, more: 'The file is not on this computer', key: 'Choose file' },
};

/**
 * Prefers what identifies the lost source: the camera's saved device label or the clip's path. An
 * empty one falls back to the general text, as does every screen and image.
 */
const moreOf = (missing: MissingSource): string => {
  if (missing.kind === 'camera') return missing.source.deviceLabel || KINDS.camera.more;
  if (missing.kind === 'media') return missing.source.filePath || KINDS.media.more;
  return KINDS[missing.kind].more;
};

/**
 * Lists the sources that need a device, screen or file of this computer. They already have their place on the canvas.
 */
export const MissingSources = ({ missing }: { missing: readonly MissingSource[] }) => {
  const { fixMissing } = useProjects().actions;
  const means = { capture: useCapture().actions, dialogs: useSourceDialogs().actions };
  const fix = (chosen: MissingSource) => {
    // Comes first, because the watcher in createProjects must know the source before a repair
    // changes it. Otherwise the change would pass unnoticed and the dialog would not return for
    // the remaining ones.
    fixMissing(chosen);
    if (chosen.kind === 'camera') reconnectCamera(chosen.source, means);
    if (chosen.kind === 'screen') reconnectScreen(chosen.source, means);
    if (chosen.kind === 'media') means.dialogs.editMediaSource(chosen.source.id);
    if (chosen.kind === 'image') means.dialogs.choosePictureFor(chosen.source.id);
  };
  return (
    <section className="projects__missing" aria-label="Reconnect project sources">
      <p className="note">
        Every position, size and layer order was restored. Only the sources themselves need pointing at hardware and
        files that exist here - nothing was removed.
      </p>
      {missing.some(({ kind }) => kind === 'camera') && (
        <p className="note">
          A project never opens camera hardware automatically. Choose each camera explicitly to restore its saved
          position and layer order.
        </p>
      )}
      <ul>
        {missing.map((entry) => {
          const { icon, key } = KINDS[entry.kind];
          const { id, name } = entry.source;
          return (
            <Row key={id} icon={icon} name={name} more={moreOf(entry)} tally="alert">
              <Button size="s" aria-label={`${key} ${name}`} onClick={() => fix(entry)}>
                {key}
              </Button>
            </Row>
          );
        })}
      </ul>
    </section>
  );
};
