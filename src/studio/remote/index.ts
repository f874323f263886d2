export * from './productionInvite';
