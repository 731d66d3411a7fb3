import type { LanguageRules } from '../catalogRules.ts';

export const rules: LanguageRules = {
  // The newer place of the tone mark ("hoá", "huỷ"); words for "please", which an app does without; second words for
  // what has one already.
  never:
    /o[áàảãạéèẻẽẹ](?!\p{L})|(?<!q)u[ýỳỷỹỵ](?!\p{L})|(?<!\p{L})(?:vui lòng|xin|quý khách|phát sóng|hợp nhất|cụm từ hạt giống|số lượng|niêm phong|cụm mật khẩu|trình nền|daemon|engine|seed)(?!\p{L})/iu,
  accepted: {
    // "2 giây", where English spells the number out.
    numbers: ['dashboardView.updatesEvery', 'mining.updatesEvery'],
    // Names and technical words that Vietnamese writes like English.
    untranslated: ['selfHost.internetProxy', 'servicesDirectory.aiUncensoredName'],
  },
};
