export { PairRoute as default } from '@/features/root/pairing/PairRoute'
