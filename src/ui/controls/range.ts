import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';
import { withPlainDigits } from '../../typedText';

export type RangeProps = {
  label: string;
  value: number;
  min?: number;
  max?: number;
  step?: number | 'any';
  isDisabled?: boolean;
  /** Gets every value during a drag, for changes that are heard or seen at once. */
  onSlide?: (value: number) => void;
  /** Gets the final value, when the slider is released. */
  onChange?: (value: number) => void;
  /** The text of a value, for the readout and screen readers, such as "−4.0 dB". */
  format?: (value: number) => string;
  /** Turns a typed number into a value. By default they are the same. */
  parse?: (typed: number) => number;
  /** The value that a double click sets. */
  restsAt?: number;
};

/** A typed number applies after a pause of this length. */
const TYPING_ENDS_AFTER_MS = 900;

const readNumber = (text: string) => Number(withPlainDigits(text).replace('−', '-').replace(',', '.'));

/**
 * A native range input that updates itself and its readout during a drag, without React. A number can also be typed on
 * it. It applies after Enter or a short pause, so that typing "-12" does not set -1 first.
 */
export const useRange = (
  {
    label,
    value,
    min = 0,
    max = 100,
    step = 1,
    isDisabled,
    onSlide,
    onChange,
    format = String,
    parse,
    restsAt,
  }: RangeProps,
  readout: RefObject<HTMLElement | null>,
) => {
  const input = useRef<HTMLInputElement>(null);
  const isHeld = useRef(false);
  const typed = useRef('');
  const typingEnds = useRef(0);

  const show = () => {
    const element = input.current;
    if (!element) return;
    const now = element.valueAsNumber;
    const text = format(now);
    element.style.setProperty('--v', `${((now - min) / (max - min)) * 100}%`);
    element.ariaValueText = text;
    if (readout.current && readout.current.textContent !== text) readout.current.textContent = text;
  };

  const moveTo = (to: number) => {
    const element = input.current;
    if (!element || !Number.isFinite(to)) return;
    element.value = String(to);
    show();
    onSlide?.(element.valueAsNumber);
    onChange?.(element.valueAsNumber);
  };

  const endTyping = (isMeant: boolean) => {
    clearTimeout(typingEnds.current);
    const text = typed.current;
    typed.current = '';
    const entered = readNumber(text);
    if (isMeant && text && Number.isFinite(entered)) moveTo(parse ? parse(entered) : entered);
    else show();
  };

  const type = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    const isEnd = typed.current !== '' && (event.key === 'Enter' || event.key === 'Escape');
    if (!isEnd && !/^[\p{Nd}.,+−-]$/u.test(event.key)) return;
    event.preventDefault();
    if (isEnd) return endTyping(event.key === 'Enter');
    typed.current += event.key;
    if (readout.current) readout.current.textContent = typed.current;
    clearTimeout(typingEnds.current);
    typingEnds.current = window.setTimeout(endTyping, TYPING_ENDS_AFTER_MS, true);
  };

  // A new value from outside is ignored while the slider is being dragged.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the browser fits the value into the limits.
  useLayoutEffect(() => {
    if (input.current && !isHeld.current) input.current.value = String(value);
  }, [value, min, max, step]);
  // After each render, because `format` may have changed.
  useLayoutEffect(() => {
    if (!typed.current) show();
  });

  const letGo = useEffectEvent(() => {
    isHeld.current = false;
    if (input.current) onChange?.(input.current.valueAsNumber);
  });
  useEffect(() => {
    const element = input.current;
    // React has no event for the final value: its `onChange` is called during the drag.
    const settle = () => letGo();
    element?.addEventListener('change', settle);
    return () => {
      clearTimeout(typingEnds.current);
      element?.removeEventListener('change', settle);
    };
  }, []);

  return {
    ref: input,
    type: 'range',
    min,
    max,
    step,
    defaultValue: value,
    disabled: isDisabled,
    'aria-label': label,
    onInput: () => {
      show();
      if (input.current) onSlide?.(input.current.valueAsNumber);
    },
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      event.currentTarget.setPointerCapture(event.pointerId);
      isHeld.current = true;
    },
    onLostPointerCapture: () => {
      isHeld.current = false;
    },
    onKeyDown: type,
    onBlur: () => typed.current && endTyping(true),
    onDoubleClick: () => restsAt !== undefined && moveTo(restsAt),
  } as const;
};
