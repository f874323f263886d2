/*
 * Shows the design tokens themselves: colours, surfaces, type and spacing. Each list pairs a
 * token's name with a note, and the component builds a CSS var() from the name, so the swatch
 * always follows the stylesheet while the text beside it is typed by hand. A token renamed in the
 * stylesheet must be renamed here too, or its swatch loses its style.
 */
import { Part } from './Part';

/**
 * These names carry their leading dashes and go into var() as they are; the tables further down
 * leave the dashes out.
 */
const LAMPS = [
  { token: '--air', name: 'On air', note: 'Red. What the audience gets now, and nothing else.' },
  {
    token: '--hand',
    name: 'Your hand',
    note: 'Violet. Preview, what comes next, selection, focus, the one main action.',
  },
  { token: '--alert', name: 'Look here', note: 'Amber. Something is wrong, or cannot be undone.' },
  { token: '--on', name: 'Switched on', note: 'Ivory. Signal, fader caps, mutes, recording.' },
];

export const Lamps = () => (
  <Part title="Four lamps on a dark desk" columns={12}>
    <ul className="lamps">
      {LAMPS.map(({ token, name, note }) => (
        <li key={token}>
          <i style={{ background: `var(${token})` }} />
          <b>{name}</b>
          <span className="note">{note}</span>
        </li>
      ))}
    </ul>
  </Part>
);

/**
 * The keys are token names without dashes, which Surfaces adds. The bare name is also what the
 * reader sees.
 */
const SURFACES = {
  desk: 'The window, the seams, behind pictures',
  panel: 'Docked panels',
  float: 'Menus, dialogs, notices',
  key: 'Controls; a row under the pointer',
  'key-up': 'A control under the pointer',
  ink: 'Names and values',
  'ink-2': 'Labels, icons',
  'ink-3': 'Units, scales, times',
};

export const Surfaces = () => (
  <Part title="Surfaces and legends" columns={7}>
    <ul className="swatches">
      {Object.entries(SURFACES).map(([token, note]) => (
        <li key={token}>
          <i style={{ background: `var(--${token})` }} />
          <b>{token}</b>
          <span className="note">{note}</span>
        </li>
      ))}
    </ul>
  </Part>
);

/**
 * Each value is an example text and then its size note. The token is used for the whole font
 * shorthand, so it has to hold a complete value with size and family, not a size alone.
 */
const TYPES = {
  'text-figure-l': ['02:17', '34/36, semibold'],
  'text-figure': ['00:12:04', '20/24, semibold'],
  'text-title': ['Interview', '18/24, semibold'],
  text: ['Harbour Nights', '13/18, medium'],
  'text-small': ['Greetings from Porto', '12/16, regular'],
  'text-legend': ['Camera · 1 in use', '11/14, medium'],
};

/**
 * Order matters: the token is taken from the position, counted from one. 4 is shown beside --s1
 * and 24 beside --s5, so inserting a size in the middle shifts every later name.
 */
const SPACES = [4, 8, 12, 16, 24, 40];

/**
 * The width of each bar comes from the stylesheet and the number from SPACES, so a difference
 * between them shows up as a bar of the wrong length.
 */
export const TypeAndSpace = () => (
  <Part title="Type and space" columns={5}>
    <ul className="types">
      {Object.entries(TYPES).map(([token, [example, size]]) => (
        <li key={token}>
          <span style={{ font: `var(--${token})` }}>{example}</span>
          <span className="legend">
            {token} · {size}
          </span>
        </li>
      ))}
    </ul>
    <ul className="spaces">
      {SPACES.map((size, index) => (
        <li key={size}>
          <i style={{ width: `var(--s${index + 1})` }} />
          <span className="legend">
            s{index + 1} · {size}
          </span>
        </li>
      ))}
    </ul>
  </Part>
);
