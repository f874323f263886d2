import { call, event, type Namespace, type Result, shapedCall } from './declaration';
import { admissionNotice } from './shapes';

export type AdmissionAnswer = { action: 'approve' | 'decline'; ids: string[] };
export type AdmissionNotice = ReturnType<typeof admissionNotice>;

/** Notifications of the system that tell of people at the door, and take the answer. */
export const admission = {
  domain: 'admission',
  members: {
    clear: call<undefined, Result>(),
    notify: shapedCall<[notice: AdmissionNotice], AdmissionNotice, { ok: boolean }>(admissionNotice),
    onAction: event<AdmissionAnswer>(),
  },
} as const satisfies Namespace;
