/*
 * Builds the XML from the inside out, as nested strings. Each button becomes an action whose
 * argument is a link with its own ids, so a press can be answered from the link alone, without a
 * callback.
 */
import type { AdmissionNotice } from '../../bridge/guests/admission';
import type { AdmissionLinks } from './admissionLinks';

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' };
/**
 * Replaces in a single pass, so the `&` of an inserted entity is not escaped again.
 */
const escaped = (text: string): string => text.replace(/[&<>"']/g, (sign) => ENTITIES[sign] ?? sign);

/**
 * Escapes attribute values but not content, because content may consist of finished elements.
 * Callers must escape plain text themselves.
 */
const element = (name: string, attributes: Record<string, string>, ...content: string[]): string => {
  const given = Object.entries(attributes).map(([attribute, value]) => ` ${attribute}="${escaped(value)}"`);
  return `<${name}${given.join('')}>${content.join('')}</${name}>`;
};

/** A notification in the format of Windows: an XML document whose buttons are links. */
export const toastDocument = (links: AdmissionLinks, { title, body, buttons }: Omit<AdmissionNotice, 'ids'>): string =>
  element(
    'toast',
    { activationType: 'protocol', useButtonStyle: 'true', launch: links.open },
    element(
      'visual',
      {},
      element(
        'binding',
        { template: 'ToastGeneric' },
        element('text', {}, escaped(title)),
        element('text', {}, escaped(body)),
      ),
    ),
    element(
      'actions',
      {},
      ...buttons.map(({ label, action, ids, style }) =>
        element('action', {
          content: label,
          activationType: 'protocol',
          arguments: links.addressOf({ action, ids }),
          'hint-buttonStyle': style === 'critical' ? 'Critical' : 'Success',
        }),
      ),
    ),
    element('audio', { silent: 'true' }),
  );
