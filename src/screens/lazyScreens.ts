// Loaded when they are first shown: the start has no need of them.
import { lazy } from 'react';

export const SettingsPane = lazy(async () => ({ default: (await import('./SettingsPane')).SettingsPane }));
export const SendCard = lazy(async () => ({ default: (await import('./SendCard')).SendCard }));
export const ReceiveCard = lazy(async () => ({ default: (await import('./ReceiveCard')).ReceiveCard }));
export const RecoverWallet = lazy(async () => ({ default: (await import('./RecoverWallet')).RecoverWallet }));
export const SeedBackup = lazy(async () => ({ default: (await import('./SeedBackup')).SeedBackup }));
export const WalletdSetup = lazy(async () => ({ default: (await import('./WalletdSetup')).WalletdSetup }));
export const Onboarding = lazy(async () => ({ default: (await import('./Onboarding')).Onboarding }));
export const Dashboard = lazy(async () => ({ default: (await import('./Dashboard')).Dashboard }));
export const ImportWallet = lazy(async () => ({ default: (await import('./ImportWallet')).ImportWallet }));
export const RestoreFromFile = lazy(async () => ({ default: (await import('./RestoreFromFile')).RestoreFromFile }));
export const WatchWallet = lazy(async () => ({ default: (await import('./WatchWallet')).WatchWallet }));
export const WalletSwitcher = lazy(async () => ({ default: (await import('./WalletSwitcher')).WalletSwitcher }));
