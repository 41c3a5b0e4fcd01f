export { AppFault as ErrorBoundary } from '@/features/root/AppFault'
export { RootLayout as default } from '@/features/root/RootLayout'
