export { redirectSystemPath } from '@/features/shell/externalLinks'
