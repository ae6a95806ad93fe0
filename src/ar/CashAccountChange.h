#pragma once

// When customers begin to pay into another bank account: what is already billed, or will be by itself, names the old one.

// A billing module tells which of its tables hold such an account. Rows that fit the condition are counted under these
// names; without names they go along.
//
//     static const NamesCashAccount contracts("contract", "contracts", "CB Information", "CashAccount");
struct NamesCashAccount {
    NamesCashAccount(const char* one, const char* several, const char* table, const char* column,
                     const char* counted = "1");
    const char *One, *Several, *Table, *Column, *Counted;
};

// Asks whether all that names the former account of the company follows to the present one, and changes it. Invoices that
// have payments keep theirs, as their receipts have no other one. Runs in the transaction that changes the company's,
// which "Cancel" undoes.
void FollowCashAccount(int former);
