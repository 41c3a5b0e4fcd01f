export { PairRoute as default } from '@/features/shell/pairing/PairRoute'
