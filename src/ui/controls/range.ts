import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react';

export type RangeProps = {
  label: string;
  value: number;
  min?: number;
  max?: number;
  step?: number | 'any';
  isDisabled?: boolean;
  /** Every value on the way, for what is heard or seen at once. It needs no render. */
  onSlide?: (value: number) => void;
  /** The value at which the hand let go. */
  onChange?: (value: number) => void;
  /** How a value is shown and said, as "−4.0 dB". */
  format?: (value: number) => string;
  /** What a typed number means; the value itself when it is left out. */
  parse?: (typed: number) => number;
  /** Where a double-click puts it. */
  restsAt?: number;
};

/** A number is taken as typed when nothing follows it for so long. */
const TYPING_ENDS_AFTER_MS = 900;

const readNumber = (text: string) => Number(text.replace('−', '-').replace(',', '.'));

/**
 * A native range input that moves without rendering: while it is dragged, it writes its own state and its readout.
 * A number can be typed on it; it applies after Enter or a short pause, so that "-12" never passes -1.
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
    if (!isEnd && !/^[\d.,+−-]$/.test(event.key)) return;
    event.preventDefault();
    if (isEnd) return endTyping(event.key === 'Enter');
    typed.current += event.key;
    if (readout.current) readout.current.textContent = typed.current;
    clearTimeout(typingEnds.current);
    typingEnds.current = window.setTimeout(endTyping, TYPING_ENDS_AFTER_MS, true);
  };

  // What comes from outside waits for as long as a hand holds the cap.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the limits change what the element makes of the value.
  useLayoutEffect(() => {
    if (input.current && !isHeld.current) input.current.value = String(value);
  }, [value, min, max, step]);
  // After each render, which may have changed how a value is shown.
  useLayoutEffect(() => {
    if (!typed.current) show();
  });

  const letGo = useEffectEvent(() => {
    isHeld.current = false;
    if (input.current) onChange?.(input.current.valueAsNumber);
  });
  useEffect(() => {
    const element = input.current;
    // React knows only the event of every value on the way.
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
