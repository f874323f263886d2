import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { classes, type Tally } from '../classes';
import { Icon, type IconDrawing } from '../pictures/Icon';

type RowProps = Omit<ComponentProps<'li'>, 'onSelect'> & {
  name: ReactNode;
  /** The second line: the kind or the state. */
  more?: ReactNode;
  /** The tooltip of the text. */
  hint?: string;
  icon?: IconDrawing;
  iconSize?: 'm' | 'l';
  /** Shown instead of the icon, such as a person's picture. */
  picture?: ReactNode;
  /** The color of the edge. */
  tally?: Tally;
  /** Fills the row. */
  isSelected?: boolean;
  /** Dims the row, because it is not seen or not heard. */
  isOff?: boolean;
  isDisabled?: boolean;
  /** A `RowGrip`, if the row can be dragged. */
  grip?: ReactNode;
  onSelect?: (event: MouseEvent<HTMLButtonElement>) => void;
  /** Chips and similar marks. Icon buttons go into `RowKeys`. */
  children?: ReactNode;
};

/** A row of a list. With `onSelect`, its text is a button, so that the keyboard can reach it. */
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
      <span className="row__name" dir="auto">
        {name}
      </span>
      {more && <span className="row__more">{more}</span>}
    </>
  );
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: only for the style; screen readers get the state from the button.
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

/** The icon buttons at the end of a row. Those with the class `rare` appear only while the row is in use. */
export const RowKeys = ({ children }: { children: ReactNode }) => <span className="row__keys">{children}</span>;
