import './support.css';

export { createSupport, useSupport } from './createSupport';
export { countAnsweredTickets } from './ticketRecords';
export { contactSupportMenuLabel } from './ticketTexts';
export { ContactSupport, SupportNotice } from './view/ContactSupport';
