// What the first screen has no need of.
import { lazy } from 'react';
import { later } from '../ui/later';

export const Dashboard = later(async () => (await import('./Dashboard')).Dashboard);
export const SendCard = later(async () => (await import('./SendCard')).SendCard);
export const RunningPayment = later(async () => (await import('./RunningPayment')).RunningPayment);
export const ReceiveCard = later(async () => (await import('./ReceiveCard')).ReceiveCard);
export const SettingsPane = later(async () => (await import('./SettingsPane')).SettingsPane);
export const SignaturesCard = later(async () => (await import('./SignaturesCard')).SignaturesCard);
export const VerifyPaymentProof = later(async () => (await import('./VerifyPaymentProof')).VerifyPaymentProof);
export const NoteMaintenance = later(async () => (await import('./NoteMaintenance')).NoteMaintenance);
export const SeedBackup = later(async () => (await import('./SeedBackup')).SeedBackup);
export const ImportWallet = later(async () => (await import('./ImportWallet')).ImportWallet);
export const RestoreFromFile = later(async () => (await import('./RestoreFromFile')).RestoreFromFile);
export const WatchWallet = later(async () => (await import('./WatchWallet')).WatchWallet);
export const WalletSwitcher = later(async () => (await import('./WalletSwitcher')).WalletSwitcher);
export const WalletdSetup = later(async () => (await import('./WalletdSetup')).WalletdSetup);
export const RecoverWallet = later(async () => (await import('./RecoverWallet')).RecoverWallet);
export const ConsolidateDialog = later(async () => (await import('./ConsolidateDialog')).ConsolidateDialog);
export const RecoverHistoryDialog = later(async () => (await import('./RecoverHistoryDialog')).RecoverHistoryDialog);

// In place of the wallet.
export const AppLockScreen = later(async () => (await import('./AppLockScreen')).AppLockScreen);
export const DesktopLockScreen = later(async () => (await import('./DesktopLockScreen')).DesktopLockScreen);
export const FirstRunNode = later(async () => (await import('./FirstRunNode')).FirstRunNode);
export const FirstRunConnect = later(async () => (await import('./FirstRunConnect')).FirstRunConnect);

/** For some only: these don't load ahead. */
export const BackgroundPermissionPrompt = lazy(async () => ({
  default: (await import('./BackgroundPermissionPrompt')).BackgroundPermissionPrompt,
}));
export const PreviousWalletPinger = lazy(async () => ({
  default: (await import('../connection/previousWalletPing')).PreviousWalletPinger,
}));
