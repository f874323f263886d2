import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { classes, type Tally } from '../classes';
import { Icon, type IconDrawing } from '../pictures/Icon';

type RowProps = Omit<ComponentProps<'li'>, 'onSelect'> & {
  name: ReactNode;
  /** The second line: what it is, or how it is doing. */
  more?: ReactNode;
  /** What a pointer that rests on the words is told. */
  hint?: string;
  icon?: IconDrawing | undefined;
  iconSize?: 'm' | 'l';
  /** In place of an icon: whose it is. */
  picture?: ReactNode;
  /** The edge: what it does on air. */
  tally?: Tally | undefined;
  /** The fill: the operator's selection. */
  isSelected?: boolean;
  /** Not in the picture, or not heard. */
  isOff?: boolean;
  isDisabled?: boolean;
  /** Shows the grip of a row that can be dragged. */
  grip?: ReactNode;
  onSelect?: (event: MouseEvent<HTMLButtonElement>) => void;
  /** Chips and the like; icon buttons stand in `RowKeys`. */
  children?: ReactNode;
};

/** A row of a list. With `onSelect` its words are a button, so that the keyboard reaches the row. */
export const Row = ({
  name,
  more,
  hint,
  icon,
  iconSize = 'm',
  picture,
  tally,
  isSelected,
  isOff = false,
  isDisabled = false,
  grip,
  onSelect,
  className,
  children,
  ...rest
}: RowProps) => {
  const words = (
    <>
      <span className="row__name">{name}</span>
      {more && <span className="row__more">{more}</span>}
    </>
  );
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: it lights the row; its button says it to assistive technology.
    <li
      {...rest}
      className={classes('row', isOff && 'row--off', className)}
      data-tally={tally}
      aria-selected={isSelected || undefined}
      aria-disabled={isDisabled || undefined}
    >
      {grip}
      {picture ?? (icon && <Icon of={icon} size={iconSize} />)}
      {onSelect ? (
        <button
          type="button"
          className="row__text"
          title={hint}
          aria-pressed={isSelected ?? false}
          disabled={isDisabled}
          onClick={onSelect}
        >
          {words}
        </button>
      ) : (
        <span className="row__text">{words}</span>
      )}
      {children}
    </li>
  );
};

export const RowGrip = (props: ComponentProps<'span'>) => <span {...props} className="row__grip" />;

/** The icon buttons at the end of a row. One with the class `rare` shows only while the row is in use. */
export const RowKeys = ({ children }: { children: ReactNode }) => <span className="row__keys">{children}</span>;
