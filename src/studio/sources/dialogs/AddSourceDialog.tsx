/*
 * Draws the given choices as numbered tiles, the third one with number 3, and leaves what a click
 * does to the choice's own onSelect. A note follows if at least one choice is disabled, and its
 * words depend on whether the studio runs on the desktop.
 */
import '../sources.css';
import { readStudioCapabilities } from '../../../config/studioCapabilities';
import { SourceDialogShell, Tile } from '../../../ui';
import type { SourceChoice } from '../sourceChoices';

type AddSourceDialogProps = { choices: readonly SourceChoice[]; onClose: () => void };

/**
 * The marks for the first tile are undefined on the others, not false, because React would write a
 * false data attribute into the page as the text "false".
 */
export const AddSourceDialog = ({ choices, onClose }: AddSourceDialogProps) => (
  <SourceDialogShell
    title="Add a source"
    description="Choose an input to add to your production."
    onClose={onClose}
    bodyClassName="source-kinds"
  >
    {choices.map(({ key, label, icon, isDisabled, onSelect }, index) => (
      <Tile
        key={key}
        icon={icon}
        number={index + 1}
        isChosen={index === 0 || undefined}
        data-first-focus={index === 0 || undefined}
        disabled={isDisabled}
        onClick={onSelect}
      >
        {label}
      </Tile>
    ))}
    {choices.some(({ isDisabled }) => isDisabled) && (
      <p className="note">
        {readStudioCapabilities().runtime === 'desktop'
          ? 'Dimmed inputs are not available at the moment.'
          : 'Dimmed inputs are only available in VarNelo Studio for desktop.'}
      </p>
    )}
  </SourceDialogShell>
);
