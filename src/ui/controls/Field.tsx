import { TriangleAlert } from 'lucide-react';
import { type ReactNode, useId } from 'react';
import { classes } from '../classes';
import { Icon } from '../pictures/Icon';

/** Every control has a label. Hide it if a visible word beside the control says the same. */
export type Labelled =
  | { label: string; hideLabel: true; error?: undefined; hint?: undefined }
  | {
      label: string;
      hideLabel?: false;
      /** A sentence that says what is wrong and what to do. */
      error?: string;
      hint?: ReactNode;
    };

type ControlNames = {
  id?: string;
  'aria-label'?: string;
  'aria-invalid'?: true;
  'aria-describedby'?: string;
};

type FieldProps = { labelling: Labelled; className?: string; children: (names: ControlNames) => ReactNode };

/** A label, the control, and an error or a hint below it. */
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
