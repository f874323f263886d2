/*
 * Declares how waiting guests are announced and how the operator's answer returns. `notify` passes
 * its notice through `admissionNotice`, which rebuilds it field by field, and `onAction` brings
 * back a decision with the ids it applies to.
 */
import { call, event, type Namespace, type Result, shapedCall } from '../declaration';
import { list, record, text } from '../shapes';

/**
 * Ids after the fiftieth are dropped. The notice and each button have lists of their own, so the
 * limit applies to each list separately.
 */
const waitingIds = (ids: unknown) =>
  list(ids)
    .slice(0, 50)
    .map((id) => text(id, 160));
/**
 * Any action except 'decline' becomes 'approve', and any style except 'critical' becomes
 * 'success'. Buttons after the fifth are dropped.
 */
const admissionNotice = (payload: { ids: string[]; title: string; body: string; buttons: unknown[] }) => ({
  ids: waitingIds(payload?.ids),
  title: text(payload?.title, 120),
  body: text(payload?.body, 240),
  buttons: list(payload?.buttons)
    .slice(0, 5)
    .map(record)
    .map((button) => ({
      label: text(button.label, 40),
      action: button.action === 'decline' ? ('decline' as const) : ('approve' as const),
      ids: waitingIds(button.ids),
      style: button.style === 'critical' ? ('critical' as const) : ('success' as const),
    })),
});

export type AdmissionAnswer = { action: 'approve' | 'decline'; ids: string[] };
export type AdmissionNotice = ReturnType<typeof admissionNotice>;

/** System notifications about guests who are waiting to be admitted. The operator can answer them there. */
export const admission = {
  domain: 'admission',
  members: {
    clear: call<undefined, Result>(),
    notify: shapedCall<[notice: AdmissionNotice], AdmissionNotice, { ok: boolean }>(admissionNotice),
    onAction: event<AdmissionAnswer>(),
  },
} as const satisfies Namespace;
