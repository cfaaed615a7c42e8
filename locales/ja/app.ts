import type { Translation } from "../catalogue.ts";
import type { app as english } from "../en/app.ts";

export const app = {
  "app.toolbar.new": "新規",
  "app.toolbar.open": "開く…",
  "app.toolbar.save": "保存",
  "app.toolbar.saveDirty": "保存(未保存の変更あり)",
  "app.toolbar.exportGp": ".gp 形式で書き出し",
  "app.toolbar.printPdf": "PDF 書き出し / 印刷",
  "app.toolbar.undo": "取り消す",
  "app.toolbar.redo": "やり直す",
  "app.toolbar.undoWith": "取り消す: {label}",
  "app.toolbar.redoWith": "やり直す: {label}",
  "app.toolbar.zoom": "ズーム",
  "app.toolbar.layout": "レイアウト",
  "app.toolbar.layoutPage": "ページ",
  "app.toolbar.layoutHorizontal": "横スクロール",
  "app.toolbar.scoreView": "譜面ビュー",
  "app.toolbar.scoreSingle": "単独トラック",
  "app.toolbar.scoreMulti": "複数トラック",
  "app.toolbar.toggleLeftPanel": "左パネル(トラック・編集履歴)の表示切替",
  "app.toolbar.toggleBottomPanel": "下部パネル(ペダルボード・フレットボード・警告)の表示切替",
  "app.toolbar.toggleInspector": "インスペクタの表示切替",
  "app.error.banner": "エラー: {detail}",
  "app.error.saveFailed": "保存に失敗しました: {detail}",
  "app.error.sampleNotFound": "サンプル譜面が見つかりません: {id}",
  "app.error.sampleLoadFailed": "サンプル譜面の読み込みに失敗しました: {detail}",
  "app.error.drawFailed":
    "この曲を描画できません。内容は失われていません。保存するか、直前の変更を取り消せます。",
  "app.error.exportGpFailed": "gp 書き出しに失敗しました: {detail}",
  "app.error.exportMidiFailed": "MIDI 書き出しに失敗しました: {detail}",
  "app.error.exportAudioFailed": "WAV 書き出しに失敗しました: {detail}",
  "app.error.exportWhilePlaying": "書き出す前に再生を停止してください。",
  "app.error.noSoundDevice":
    "応答するサウンドデバイスがないため、音が出ません。スピーカーかヘッドホンを接続すると、自動的に音が戻ります。",
  "app.error.pdfExportFailed": "PDF 書き出しに失敗しました: {detail}",
  "app.error.printFailed": "印刷できませんでした: {detail}",
  "app.error.restoreFailed": "復元に失敗しました: {detail}",
  "app.error.legacyGpUnsupported":
    "この形式(.gp3 / .gp4 / .gp5)は開けません。Guitar Pro 8 で .gp 形式に変換してから開いてください。",
  "app.error.unreadableGp": "ファイルが壊れているか、Guitar Pro のファイルではありません。",
  "app.error.newerFormatVersion":
    "このファイルは新しいバージョンの Quavrelle で保存されています。アプリを更新してから開いてください。",
  "app.confirm.deleteTrack.title": "トラックを削除",
  "app.confirm.deleteTrack.message": "トラック「{name}」を削除しますか?",
  "app.crash.title": "問題が起きました",
  "app.crash.body":
    "予期しないエラーのため、画面を描けませんでした。自動保存が残っていれば、未保存の編集をウェルカム画面から復元できます。",
  "app.crash.backToWelcome": "ウェルカム画面へ戻る",
  "app.scoreMenu.a11y": "編集",
} satisfies Translation<typeof english>;
