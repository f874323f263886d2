/*
 * Lets the operator choose, hide, restore and save the watermark, above a scaled preview of the
 * output. Everything works on `watermarkDraft` in the studio store: the buttons call the watermark
 * actions, and the preview draws whatever the draft resolves to. Only the preview's orientation
 * and the measured size of the picture are local state.
 */
import { useState } from 'react';
import { ENVIRONMENT } from '../../config/serverEnvironment';
import { Button, Segments, Setting, Switch } from '../../ui';
import { useStudio } from '../runtime';
import { resolveWatermarkDisplay, usesDefaultWatermark, useWatermark, watermarkPreviewPlacement } from '../watermark';

/**
 * Positions are given as a share of the output, so the preview can have any size on screen:
 * percent(96, 1920) gives '5%'.
 */
const percent = (part: number, whole: number): string => `${(100 * part) / whole}%`;

/** Shows the logo at the place and size that the audience will see. Its orientation changes only this preview. */
const OutputPreview = () => {
  const draft = useStudio((state) => state.watermarkDraft);
  const quality = useStudio((state) => state.quality);
  // The broadcast's orientation is only the starting value. After that the two are independent,
  // and switching the preview writes nothing to the store.
  const [orientation, setOrientation] = useState(quality.orientation);
  // The size is stored with the URL it was measured from, because a picture's dimensions are known
  // only after its `onLoad`.
  const [measured, setMeasured] = useState({ url: '', width: 0, height: 0 });
  const shown = resolveWatermarkDisplay(draft);
  // After a change of picture, the old measurement no longer matches the new URL and is ignored
  // until the new one has loaded. Without this check, the new picture would briefly be laid out
  // with the proportions of the old one.
  const isMeasured = shown?.kind === 'custom' && measured.url === shown.url;
  // This runs even when the watermark is hidden, because the heading and the frame's aspect ratio
  // still need the output size; the fallback kind serves that case. The image size is passed only
  // for a custom picture that has been measured, so the placement is calculated first without it
  // and again after loading.
  const { outputWidth, outputHeight, overlayWidth, overlayHeight, right, top } = watermarkPreviewPlacement({
    orientation,
    resolution: quality.resolution,
    kind: shown?.kind ?? 'varnelo',
    ...(isMeasured && { imageWidth: measured.width, imageHeight: measured.height }),
  });

  return (
    <section className="watermark__preview">
      <header>
        <div className="grow">
          <h3>Output preview</h3>
          <p className="note">
            {outputWidth} × {outputHeight} ·{' '}
            {ENVIRONMENT === 'local'
              ? 'The service on this computer does not draw it.'
              : 'as it appears on your broadcast'}
          </p>
        </div>
        <Segments
          label="Watermark preview orientation"
          options={[
            { value: 'landscape', label: '16:9', hint: 'Preview landscape 16:9' },
            { value: 'portrait', label: '9:16', hint: 'Preview portrait 9:16' },
          ]}
          value={orientation}
          onChange={setOrientation}
        />
      </header>
      <div className="watermark__room">
        <div className="watermark__output" style={{ aspectRatio: `${outputWidth} / ${outputHeight}` }}>
          {shown ? (
            <img
              key={shown.url}
              src={shown.url}
              alt="Current watermark"
              onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
                setMeasured({ url: shown.url, width, height })
              }
              style={{
                right: percent(right, outputWidth),
                top: percent(top, outputHeight),
                width: percent(overlayWidth, outputWidth),
                height: percent(overlayHeight, outputHeight),
              }}
            />
          ) : (
            <p className="note" role="status">
              Watermark hidden
            </p>
          )}
        </div>
      </div>
    </section>
  );
};

/**
 * The controls change the draft. The save button appears only while the draft is dirty, and it is
 * disabled while a save is running.
 */
export const WatermarkSettings = () => {
  const draft = useStudio((state) => state.watermarkDraft);
  const actions = useWatermark().actions;
  // Decides whether there is anything to restore: with the default in use, the restore button is
  // disabled and its tip says why.
  const isDefault = usesDefaultWatermark(draft);
  return (
    <>
      <OutputPreview />
      <Setting name="Watermark">
        <Switch label="Display watermark" isOn={draft.displayLogo} onChange={actions.toggleWatermarkDisplay} />
      </Setting>
      <div className="watermark__picture">
        <div className="grow">
          <p className="note">PNG with a transparent background, at least 240 px</p>
          {draft.localFileName && (
            <p className="cut" data-tip={draft.localFileName}>
              {draft.localFileName}
            </p>
          )}
        </div>
        <Button
          disabled={isDefault}
          data-tip={
            isDefault ? 'Already using the default VarNelo watermark' : 'Restore the official VarNelo watermark'
          }
          onClick={actions.resetWatermarkToDefault}
        >
          Restore default
        </Button>
        {draft.dirty && (
          <Button disabled={draft.saving} onClick={actions.saveWatermarkSettings}>
            {draft.saving ? 'Saving…' : 'Save changes'}
          </Button>
        )}
        <Button kind="main" onClick={actions.chooseWatermarkImage}>
          Upload watermark
        </Button>
      </div>
    </>
  );
};
