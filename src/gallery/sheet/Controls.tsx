/*
 * Lays out the basic controls as a sheet of samples, grouped into titled parts. Where a control
 * has several states, a part hands Matrix a draw function for each row; Matrix calls it with a
 * class name or a disabled flag, and the row spreads that onto the real control. Small wrapper
 * components hold local state so that a sample can still be operated, and no two instances share
 * it.
 */
import { EllipsisVertical, Film, Headphones, Lock, Mic, Monitor, Video } from 'lucide-react';
import { useState } from 'react';
import {
  Badge,
  Button,
  Checkbox,
  ColourField,
  Icon,
  IconButton,
  Key,
  NumberField,
  Segments,
  Select,
  Slider,
  Switch,
  Tabs,
  TextArea,
  TextField,
  Tile,
} from '../../ui';
import { Line, Matrix, Part, type Shown } from './Part';

const nothing = () => {};

/**
 * The keys become the row names in Buttons. The const assertion keeps each kind as its literal
 * type, such as 'main', where a plain object would widen it to string and Button's kind could no
 * longer be checked against a fixed set.
 */
const BUTTONS = {
  Main: { kind: 'main', text: 'Add camera', busy: 'Adding…' },
  Default: { kind: 'default', text: 'Cancel', busy: 'Applying…' },
  Quiet: { kind: 'quiet', text: 'Add scene', busy: 'Refreshing…' },
  Danger: { kind: 'danger', text: 'Delete', busy: 'Deleting…' },
  'On air': { kind: 'air', text: 'End Vero', busy: 'Stopping…' },
} as const;

/**
 * Builds the rows from BUTTONS, so a new entry there adds a row with no change here. Five of the
 * six states come from draw. Busy needs its own element because it differs by a prop and by its
 * text, which a class name cannot imitate.
 */
export const Buttons = () => (
  <Part title="Buttons" columns={7}>
    <Matrix
      states={['At rest', 'Pointer', 'Pressed', 'Focus', 'Disabled', 'Busy']}
      rows={Object.fromEntries(
        Object.entries(BUTTONS).map(([name, { kind, text, busy }]) => [
          name,
          {
            // Needs the type written out, since Object.fromEntries gives TypeScript no context
            // from which to infer the parameter.
            draw: (shown: Shown) => (
              <Button kind={kind} {...shown}>
                {text}
              </Button>
            ),
            more: (
              <Button kind={kind} isBusy>
                {busy}
              </Button>
            ),
          },
        ]),
      )}
    />
  </Part>
);

/**
 * The lit key of the On column. It starts on and flips with each click, using its own state. An
 * empty letter is falsy, so the headphones icon is drawn in its place; the Monitor row relies on
 * this by passing letter="".
 */
const LitKey = ({ letter, isForEar = false }: { letter: string; isForEar?: boolean }) => {
  const [isOn, setOn] = useState(true);
  return (
    <Key label="Example" isOn={isOn} isForEar={isForEar} onClick={() => setOn(!isOn)}>
      {letter || <Icon of={Headphones} />}
    </Key>
  );
};

/**
 * The On column is filled by `more`. For the two Key rows that is a LitKey, which can be switched
 * off again, while the icon button there is fixed on.
 */
export const Keys = () => (
  <Part title="Keys" columns={5}>
    <Matrix
      states={['At rest', 'Pointer', 'Focus', 'Disabled', 'On']}
      rows={{
        'Icon button': {
          draw: (shown) => <IconButton icon={EllipsisVertical} label="Example" {...shown} />,
          more: <IconButton icon={Lock} label="Example" isOn />,
        },
        'Mute, solo': {
          // isOn is fixed at false here, so the first four columns show the unlit key whatever is
          // clicked.
          draw: (shown) => (
            <Key label="Example" isOn={false} {...shown}>
              M
            </Key>
          ),
          more: <LitKey letter="M" />,
        },
        Monitor: {
          draw: (shown) => (
            <Key label="Example" isOn={false} isForEar {...shown}>
              <Icon of={Headphones} />
            </Key>
          ),
          more: <LitKey letter="" isForEar />,
        },
      }}
    />
  </Part>
);

/**
 * A text field with a visible caption. The label is taken out first, so the rest holds just the
 * state to imitate and can be spread onto TextField. The field hides its own label because the
 * span already shows it, but still receives the text. Each Example has its own value, so typing in
 * one leaves the others alone.
 */
const Example = ({ label, ...shown }: { label: string } & Shown) => {
  const [value, setValue] = useState('Harbour Nights');
  return (
    <div className="field">
      <span className="field__label">{label}</span>
      <TextField label={label} hideLabel value={value} onChange={setValue} {...shown} />
    </div>
  );
};

/**
 * Without the const assertion the values would widen to string, and the state type that Fields
 * derives from this list would accept any text.
 */
const SIZES = [
  { value: '1080', label: '1920 × 1080' },
  { value: '720', label: '1280 × 720' },
] as const;

/**
 * Holds one state value for each field that can be edited here. The search field and the text area
 * get a constant value and a handler that ignores changes.
 */
export const Fields = () => {
  const [title, setTitle] = useState('');
  const [address, setAddress] = useState('rtmp:/stage');
  // Both Select samples read and set this value, so a choice made in one also appears in the
  // other.
  const [size, setSize] = useState<(typeof SIZES)[number]['value']>('1080');
  const [fade, setFade] = useState(500);
  const [colour, setColour] = useState('#f4eee3');
  // Worked out on each render from the current text, so the error cannot lag behind what is typed.
  const isAddress = address.startsWith('rtmp://');
  return (
    <Part title="Fields" columns={7}>
      <div className="fields">
        <TextField label="At rest" placeholder="Add a title for this stream" value={title} onChange={setTitle} />
        <Example label="Pointer" className="is-hover" />
        <Example label="Focus" className="is-focus" />
        <TextField
          label="Error"
          value={address}
          onChange={setAddress}
          error={isAddress ? undefined : 'Enter an address that begins with rtmp://'}
        />
        <Example label="Disabled" disabled />
        <Select label="Select" options={SIZES} value={size} onChange={setSize} />
        <div className="field">
          <span className="field__label">Select, focus</span>
          <Select label="Focus" hideLabel className="is-focus" options={SIZES} value={size} onChange={setSize} />
        </div>
        <div className="field">
          <span className="field__label">In a panel</span>
          <TextField label="Search events" hideLabel isQuiet placeholder="Search events" value="" onChange={nothing} />
        </div>
        <NumberField label="With a unit" unit="ms" min={0} max={5000} step={50} value={fade} onChange={setFade} />
        <TextArea label="Several lines" rows={1} value="Doors at 20:00" onChange={nothing} />
        <div className="field">
          <span className="field__label">Colour</span>
          <ColourField label="Colour" value={colour} onChange={setColour} />
        </div>
      </div>
    </Part>
  );
};

const Ticked = () => {
  const [isChecked, setChecked] = useState(true);
  return <Checkbox label="Don’t show again" isChecked={isChecked} onChange={setChecked} />;
};

/**
 * Slider takes isDisabled where Shown says disabled, so the flag is renamed here and the props
 * cannot simply be spread as in the other wrappers.
 */
const Slid = ({ className, disabled = false }: Shown) => {
  const [value, setValue] = useState(40);
  return <Slider label="Example" className={className} value={value} onChange={setValue} isDisabled={disabled} />;
};

/**
 * startsOn is read on the first render and then ignored; a later change of the prop would not move
 * the switch. It is split from the rest so that it does not reach Switch.
 */
const Toggled = ({ startsOn, ...shown }: Shown & { startsOn: boolean }) => {
  const [isOn, setOn] = useState(startsOn);
  return <Switch label="Example" isOn={isOn} onChange={setOn} {...shown} />;
};

/**
 * All four states have an entry in SHOWN, so no row here needs `more`. The bitrate slider has a
 * fixed value of 160, which lies on its grid: 64 plus three steps of 32.
 */
export const SwitchesAndSliders = () => (
  <Part title="Switches and sliders" columns={5}>
    <Matrix
      states={['At rest', 'Pointer', 'Focus', 'Disabled']}
      rows={{
        Off: { draw: (shown) => <Toggled startsOn={false} {...shown} /> },
        On: { draw: (shown) => <Toggled startsOn {...shown} /> },
        Slider: { draw: (shown) => <Slid {...shown} /> },
      }}
    />
    <Line legend="With its value">
      <Slider
        label="Audio bitrate"
        hasReadout
        value={160}
        min={64}
        max={320}
        step={32}
        format={(rate) => `${rate} kbps`}
      />
    </Line>
    <Line legend="Check box">
      <Ticked />
    </Line>
  </Part>
);

/**
 * Three ways to pick one from several, each with its own state. The union types are spelled out
 * because useState('fade') alone would infer string, and the setter would then accept values that
 * are not among the options.
 */
export const Choosing = () => {
  const [transition, setTransition] = useState<'cut' | 'fade'>('fade');
  const [shape, setShape] = useState<'16:9' | '9:16'>('16:9');
  const [tab, setTab] = useState<'chat' | 'guests' | 'audience'>('chat');
  // Counts from one, like the number on each tile. The value 3 matches index 2, the tile named
  // Chosen; clicking another tile moves the mark but not the name.
  const [tile, setTile] = useState(3);
  // The names are more than captions: the tile loop compares them with 'Pointer' and 'Disabled' to
  // set the hover class and the disabled flag. Renaming one here without the comparison loses that
  // state.
  const kinds = [
    { icon: Video, name: 'At rest' },
    { icon: Monitor, name: 'Pointer' },
    { icon: Film, name: 'Chosen' },
    { icon: Mic, name: 'Disabled' },
  ];
  return (
    <Part title="Choosing" columns={4}>
      <Line legend="Segments">
        <Segments
          label="Transition"
          options={[
            { value: 'cut', label: 'Cut' },
            { value: 'fade', label: 'Fade' },
          ]}
          value={transition}
          onChange={setTransition}
        />
        <Segments
          label="Canvas aspect ratio"
          options={[
            { value: '16:9', label: '16:9' },
            { value: '9:16', label: '9:16', isDisabled: true },
          ]}
          value={shape}
          onChange={setShape}
        />
      </Line>
      <Line legend="Tabs">
        <div className="tabs-demo">
          <Tabs
            label="Example"
            tabs={[
              { id: 'chat', label: 'Vero chat' },
              { id: 'guests', label: 'Guest room', badge: <Badge tally="next">2</Badge> },
              { id: 'audience', label: 'Audience', isDisabled: true },
            ]}
            selected={tab}
            onSelect={setTab}
          />
        </div>
      </Line>
      <div className="tiles">
        {kinds.map(({ icon, name }, index) => (
          <Tile
            key={name}
            icon={icon}
            number={index + 1}
            isChosen={tile === index + 1}
            disabled={name === 'Disabled'}
            className={name === 'Pointer' ? 'is-hover' : undefined}
            onClick={() => setTile(index + 1)}
          >
            {name}
          </Tile>
        ))}
      </div>
    </Part>
  );
};
