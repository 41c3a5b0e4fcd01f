export { VisibleOnPhoneScreen as default } from '@/features/settings/VisibleOnPhoneScreen'
