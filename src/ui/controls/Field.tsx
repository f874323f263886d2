import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from '../classes';
import { Icon } from '../pictures/Icon';

/** Every control has a name. Beside a visible word that says the same, the label may be hidden. */
export type Labelled =
  | { label: string; hideLabel: true; error?: undefined; hint?: undefined }
  | {
      label: string;
      hideLabel?: false;
      /** What is wrong, as a sentence that tells what to do. */
      error?: string | undefined;
      hint?: ReactNode;
    };

type ControlNames = {
  id?: string;
  'aria-label'?: string;
  'aria-invalid'?: true;
  'aria-describedby'?: string;
};

type FieldProps = { labelling: Labelled; className?: string | undefined; children: (names: ControlNames) => ReactNode };

/** Label above, control, and below it what is wrong or what helps. */
export const Field = ({ labelling, className, children }: FieldProps) => {
  const id = useId();
  const { label, hideLabel, error, hint } = labelling;
  if (hideLabel) return children({ 'aria-label': label });

  const names: ControlNames = { id };
  if (error) names['aria-invalid'] = true;
  if (error || hint) names['aria-describedby'] = `${id}-more`;

  return (
    <div className={classes('field', className)}>
      <label className="field__label" htmlFor={id}>
        {label}
      </label>
      {children(names)}
      {error && (
        <span className="field__error" id={`${id}-more`} role="alert">
          <Icon of={TriangleAlert} />
          {error}
        </span>
      )}
      {!error && hint && (
        <span className="note" id={`${id}-more`}>
          {hint}
        </span>
      )}
    </div>
  );
};
