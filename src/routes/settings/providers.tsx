export { DefaultModelScreen as default } from '@/features/settings/DefaultModelScreen'
