import type { ComponentProps } from 'react';
import { classes } from '../classes';
import { Dialog } from './Dialog';

type SourceDialogShellProps = Omit<ComponentProps<typeof Dialog>, 'note'> & {
  /** One line under the title. */
  description: string;
  /** For a grid of pictures. */
  isWide?: boolean;
};

/** The frame of every dialog that adds or edits a source. */
export const SourceDialogShell = ({ description, isWide = false, className, ...dialog }: SourceDialogShellProps) => (
  <Dialog
    {...dialog}
    note={description}
    className={classes('source-dialog', isWide && 'source-dialog--wide', className)}
  />
);
