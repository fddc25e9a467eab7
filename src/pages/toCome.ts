// Pages that others open already and that are still to be built: until then they say so. A page that has come may stay
// here; it is found by its folder all the same.
declare module '@/shell/pages' {
  interface Pages {
    addInvoice: true
    addPreInvoice: true
    agreementCommission: true
    agreementDetail: true
    agreementList: true
    agreementListSearch: true
    agreementManage: true
    agreementPayment: true
    agreementProfitsManage: true
    agreementProfitsOtherCost: true
    agreementProfitsOtherCostBill: true
    agreementProfitsPurchaseCost: true
    agreementQuoteDetail: true
    agreementSearchDetail: true
    checkInvoiceHgList: true
    checkInvoiceList: true
    checkPreInvoiceList: true
    clearBookData: true
    clearModuleBookManage: true
    clearSomeBookData: true
    closeAccountList: true
    closeAccountManage: true
    commonAgreementProfitsOtherCost: true
    commonProfitsOtherCost: true
    copyBookManage: true
    editorAgreementCommission: true
    editorNavigationBar: true
    editorPurchaseAgreement: true
    editorSalesAgreement: true
    editorSalesCommission: true
    erpSalesCommission: true
    erpSalesProfitsManage: true
    erpSalesProfitsOtherCommissionAdd: true
    erpSalesProfitsOtherCostBill: true
    erpSalesProfitsOtherCostSelect: true
    erpSalesProfitsOtherIncomeSelect: true
    erpSalesProfitsOtherPaySelect: true
    erpSalesProfitsOtherReceiveSelect: true
    erpSalesProfitsOtherSpendSelect: true
    erpSalesProfitsPurchaseCost: true
    homeManage: true
    invoiceCustomerList: true
    invoiceDetail: true
    invoiceList: true
    invoiceListWater: true
    invoiceManage: true
    selectHomeManage: true
    switchAccount: true
  }
}
export type { Pages } from '@/shell/pages'
