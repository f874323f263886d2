export * from '../../bridge/reading';
