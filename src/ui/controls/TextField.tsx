/*
 * Provides a one-line and a multi-line text input that share their labelling, look and change
 * handling. Both first split their props into those for `Field` and those for the element. `Field`
 * then hands back naming props, which are spread after the caller's own and so win over them.
 * `onChange` gets the text, not the event.
 */
import type { ComponentProps } from 'react';
import { classes } from '../classes';
import { Field, type Labelled } from './Field';

type Look = {
  size?: 'm' | 'l';
  /** Without an outline, for fields that belong to a panel. */
  isQuiet?: boolean;
};

type Text = { value: string; onChange: (value: string) => void };

type TextFieldProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'size' | 'aria-label'> &
  Labelled &
  Look &
  Text;

/**
 * Keeps `label`, `hideLabel`, `error` and `hint` out of the props that are spread onto the DOM
 * element.
 */
const split = <Props extends Labelled>({ label, hideLabel, error, hint, ...rest }: Props) => ({
  labelling: { label, hideLabel, error, hint } as Labelled,
  rest,
});

const inputClass = ({ size = 'm', isQuiet = false }: Look) =>
  classes('input', size === 'l' && 'input--l', isQuiet && 'input--quiet');

export const TextField = (props: TextFieldProps) => {
  const { labelling, rest } = split(props);
  // `size` must not reach the input, where the native attribute is a width in characters. `value`
  // stays in `input` and gets there with the spread.
  const { size, isQuiet, className, onChange, ...input } = rest;
  return (
    <Field labelling={labelling} className={className}>
      {(names) => (
        <input
          type="text"
          dir="auto"
          {...input}
          {...names}
          className={classes(inputClass({ size, isQuiet }), labelling.hideLabel && className)}
          onChange={(event) => onChange(event.currentTarget.value)}
        />
      )}
    </Field>
  );
};

type TextAreaProps = Omit<ComponentProps<'textarea'>, 'value' | 'onChange' | 'aria-label'> & Labelled & Look & Text;

export const TextArea = (props: TextAreaProps) => {
  const { labelling, rest } = split(props);
  const { size, isQuiet, className, onChange, ...area } = rest;
  return (
    <Field labelling={labelling} className={className}>
      {(names) => (
        <textarea
          rows={3}
          dir="auto"
          {...area}
          {...names}
          className={classes(inputClass({ size, isQuiet }), labelling.hideLabel && className)}
          onChange={(event) => onChange(event.currentTarget.value)}
        />
      )}
    </Field>
  );
};
