export { RemoteScreenRoute as default } from '@/features/remote/screen/RemoteScreenRoute'
