import { Wordmark } from '../look/Wordmark';
import { Buttons, Choosing, Fields, Keys, SwitchesAndSliders } from './sheet/Controls';
import { Dock, MeasuresPart } from './sheet/Desk';
import { Destinations, ListRows, MarksPart, MixerStrips } from './sheet/Lists';
import { Lamps, Surfaces, TypeAndSpace } from './sheet/Tokens';

/** Every component in all its states. */
export const ComponentSheet = () => (
  <main className="sheet">
    <header className="sheet__head">
      <Wordmark />
      <h1>Components</h1>
    </header>
    <Lamps />
    <Buttons />
    <Keys />
    <Fields />
    <SwitchesAndSliders />
    <ListRows />
    <Destinations />
    <MixerStrips />
    <MarksPart />
    <Choosing />
    <MeasuresPart />
    <Dock />
    <Surfaces />
    <TypeAndSpace />
  </main>
);
