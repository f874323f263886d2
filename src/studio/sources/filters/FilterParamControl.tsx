/*
 * Draws the control that fits the type of one filter parameter and reports new values through
 * onChange. Only the slider of a range also reports through onSlide, while it is dragged. A file
 * parameter holds an address as its value, where an empty text means no file. Its control gets a
 * new address from onPickFile and has the file checked, to show either its name or what is wrong
 * with it.
 */
import { useEffect, useState } from 'react';
import { Button, Checkbox, ColourField, Select, Slider } from '../../../ui';
import { checkFilterFile, type FilterParam, type FilterSetting } from '../../filters';
import { filterFileName } from './filterFileName';

export type PickFilterFile = (kind: 'lut' | 'image') => Promise<string>;

type FilterParamControlProps = {
  param: FilterParam;
  value: FilterSetting | undefined;
  onChange: (value: FilterSetting) => void;
  /** Called with each value while a slider is dragged. */
  onSlide: (value: FilterSetting) => void;
  onPickFile: PickFilterFile;
};

const NOTHING_YET = 'No file yet. The filter does nothing until you import one.';

/**
 * Gives the status line for a file: a hint without an address, a waiting text during the check,
 * then the failure or the file's name. Since the text is worked out on each drawing, a new address
 * shows as waiting at once, before the effect has run.
 */
const useFileStatus = (address: string, kind: 'lut' | 'image') => {
  const [checked, setChecked] = useState<{ address: string; failure?: string }>();
  useEffect(() => {
    if (!address) return;
    const checking = new AbortController();
    // The result is stored with the address it belongs to. After a change from file A to file B, a
    // result for A does not match the current address, so it is not shown as the status of B.
    checkFilterFile(address, kind, checking.signal).then((failure) => setChecked({ address, failure }));
    return () => checking.abort();
  }, [address, kind]);
  if (!address) return { text: NOTHING_YET };
  if (checked?.address !== address) return { text: 'Reading the file…' };
  // An undefined failure means that the check passed. For a path that ends in
  // "1234567890-warm.cube" the text is then "warm.cube".
  return { text: checked.failure ?? filterFileName(address), isFailed: checked.failure !== undefined };
};

type FileParam = Extract<FilterParam, { type: 'asset' }>;
type FileControlProps = Pick<FilterParamControlProps, 'onChange' | 'onPickFile'> & {
  param: FileParam;
  address: string;
};

const FileControl = ({ param: { label, accept }, address, onChange, onPickFile }: FileControlProps) => {
  const [isPicking, setPicking] = useState(false);
  const { text, isFailed = false } = useFileStatus(address, accept);
  const pick = async () => {
    setPicking(true);
    // The button stops being busy even if picking fails. In that case the error goes on from here
    // and onChange is not reached.
    const picked = await onPickFile(accept).finally(() => setPicking(false));
    // An empty text means that no file was picked, so the present one stays. Passing it on would
    // act like the Remove button.
    if (picked) onChange(picked);
  };
  return (
    <fieldset className="field filter__file" aria-label={label}>
      <span className="field__label">{label}</span>
      <div>
        <Button isBusy={isPicking} onClick={pick}>
          {address ? 'Replace' : 'Import'}
        </Button>
        {address && (
          <Button kind="quiet" onClick={() => onChange('')}>
            Remove
          </Button>
        )}
      </div>
      <span className={isFailed ? 'field__error' : 'note'} role="status">
        {text}
      </span>
    </fieldset>
  );
};

export const FilterParamControl = ({ param, value, onChange, onSlide, onPickFile }: FilterParamControlProps) => {
  switch (param.type) {
    case 'range': {
      const { label, min, max, unit = '', help } = param;
      return (
        <div className="field">
          <span className="field__label" aria-hidden>
            {label}
          </span>
          <Slider
            hasReadout
            label={label}
            min={min}
            max={max}
            value={Number(value)}
            format={(number) => `${number}${unit}`}
            restsAt={param.default}
            onSlide={onSlide}
            onChange={onChange}
          />
          {help && <span className="note">{help}</span>}
        </div>
      );
    }
    case 'color':
      return (
        <div className="field filter__color">
          <span className="field__label" aria-hidden>
            {param.label}
          </span>
          <ColourField label={param.label} value={String(value)} onChange={onChange} />
          <span className="note">{value}</span>
        </div>
      );
    case 'select':
      return (
        <Select
          label={param.label}
          hint={param.help}
          options={param.options}
          value={String(value)}
          onChange={onChange}
        />
      );
    case 'toggle':
      return <Checkbox label={param.label} isChecked={value === true} onChange={onChange} />;
    case 'asset':
      // A setting that was never given becomes an empty address, so the control offers Import and
      // says that there is no file yet.
      return <FileControl param={param} address={String(value ?? '')} onChange={onChange} onPickFile={onPickFile} />;
  }
};
