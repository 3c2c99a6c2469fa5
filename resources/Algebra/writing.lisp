; Answers as the kernel's trees: in the order in which books write, and with as many digits as are sure.
(in-package :maxima)

(defun from-maxima (expression)
  (cond ((integerp expression) expression)
        ((floatp expression) (if (= expression expression) expression '|Indeterminate|))
        ((stringp expression) expression)
        ((eq expression t) '|True|)
        ((null expression) '|False|)
        ((eq expression '$minf) '(|Times| -1 |Infinity|))
        ((symbolp expression) (or (get expression 'head) (constant-symbol expression)))
        (t (call-from-maxima (caar expression) (cdr expression) expression))))

; Constants that maxima has chosen: %k1, %z2, %r3, and %c where there is only one. They are numbered behind those that the
; request has from former results, and behind letters of its own that look the same, such as c_1.
(defvar *last-constant* 0)
(defun constant-symbol (symbol)
  (list '|C| (+ *last-constant* (cond ((eq symbol '$%c) 1) ((index-of-constant symbol)) (t (refuse "unsure"))))))
(defun is-constant-of-result (tree) (and (consp tree) (eq (car tree) '|C|) (integerp (cadr tree)) (not (calls-c *functions*))))
(defun calls-c (tree) (and (consp tree) (or (eq (car tree) '|C|) (some 'calls-c (cdr tree)))))
(defun last-constant (tree)
  (cond ((symbolp tree)
         (or (and (eql (search "c`" (symbol-name tree)) 0) (parse-integer (symbol-name tree) :start 2 :junk-allowed t)) 0))
        ((atom tree) 0)
        ((is-constant-of-result tree) (cadr tree))
        (t (loop for part in tree maximize (last-constant part)))))
; Its number, or nil.
(defun index-of-constant (symbol)
  (and (symbolp symbol) symbol
       (let ((head (get symbol 'head)))
         (if head (and (is-constant-of-result head) (cadr head))
             (let* ((name (symbol-name symbol)) (digits (position-if 'digit-char-p name)))
               (and digits (> digits 1) (char= (char name 1) #\%) (parse-integer name :start digits)))))))
; Everybody knows what those of differential equations stand for.
(defun note-constants (e)
  (cond ((consp e) (mapc 'note-constants (cdr e)))
        ((index-of-constant e)
         (case (char-downcase (char (symbol-name e) 2)) (#\z (note "whole" (constant-symbol e))) (#\r (note "any" (constant-symbol e)))))))
(defun constants-of (e) (if (atom e) (and (index-of-constant e) (list (index-of-constant e))) (mapcan 'constants-of (cdr e))))

; Nothing comes of an empty field among measured values: less 10 it would read as -10.
(defun with-gaps (tree)
  (let ((texts (texts-in tree)))
    (cond ((or (null texts) (stringp tree)) tree)
          ((member "" texts :test 'equal) "")
          (t (mapcar 'with-gaps tree)))))
(defun texts-in (tree)
  (cond ((stringp tree) (list tree))
        ((or (atom tree) (eq (car tree) '|Real|)) nil)
        ((member (car tree) '(|List| |Greater| |GreaterEqual| |Less| |LessEqual|)) (list tree)) ; what holds is no value
        (t (mapcan 'texts-in tree))))

; Debian's Lisp takes long for SOME in a long list: it counts to each item from the first.
(defun call-from-maxima (operator arguments expression)
  (case operator
    (mplus (cons '|Plus| (cond ((loop for term in arguments thereis (is-order term)) (mapcar 'from-maxima (in-rising-powers arguments)))
                               ((is-long expression) (mapcar 'long-sum-term (reverse arguments)))
                               (t (mapcar 'from-maxima (in-order-of-terms arguments))))))
    (mtimes (product-tree arguments))
    (mexpt (power-tree (car arguments) (cadr arguments)))
    (factored (if (cdr arguments) (cons '|Times| (mapcar 'from-maxima arguments)) (from-maxima (car arguments))))
    (root `(|Power| ,(car arguments) ,(fraction-tree (numerator (cadr arguments)) (denominator (cadr arguments)))))
    (written (cons '|Plus| (mapcar 'from-maxima arguments)))
    (rat (fraction-tree (car arguments) (cadr arguments)))
    (bigfloat (list '|Real| (digits-text expression)))
    (%log (list '|Log| (from-maxima (car arguments))))
    (%atan (list '|ArcTan| (from-maxima (car arguments))))
    ((%atan2 $atan2) (list '|ArcTan| (from-maxima (cadr arguments)) (from-maxima (car arguments))))
    (rule (cons '|Rule| (mapcar 'from-maxima arguments)))
    ($matrix (cons '|List| (mapcar 'from-maxima arguments)))
    ((%li $li) (refuse "unsure"))
    (mqapply (cons (or (get (caaar arguments) 'indexed-head) (refuse "unsure"))
                   (mapcar 'from-maxima (cons (cadar arguments) (cdr arguments)))))
    (t (let ((head (get operator 'head)))
         (cond ((null head) (refuse "unsure"))
               ((and (consp head) (null arguments)) head)
               (t (cons head (mapcar 'from-maxima arguments))))))))

(defun fraction-tree (numerator denominator)
  (if (< numerator 0) `(|Times| -1 ,(- numerator) (|Power| ,denominator -1)) `(|Times| ,numerator (|Power| ,denominator -1))))

(defun power-tree (base exponent)
  (cond ((and (integerp base) (> base 0) (is-call exponent 'rat)) (product-tree (list (list '(mexpt) base exponent))))
        ((equal exponent '((rat simp) 1 2)) (list '|Sqrt| (from-maxima base)))
        ((and (is-call exponent 'rat) (< (cadr exponent) 0)) `(|Power| ,(power-tree base (times -1 exponent)) -1))
        (t (list '|Power| (from-maxima base) (from-maxima exponent)))))

(defun is-negative-power (factor)
  (and (is-call factor 'mexpt)
       (let ((exponent (caddr factor)))
         (or (and (numberp exponent) (< exponent 0)) (and (is-call exponent 'rat) (< (cadr exponent) 0))))))

(defun is-number-raised (e) (and (is-call e 'mexpt) (is-rational (cadr e)) (plusp (fraction-from (cadr e))) (has-variables (caddr e))))
; Powers of numbers to the same letters are one, as they were typed: 20^(1-n) 21^n is 20 (21/20)^n. Not those of negative ones:
; (-3)^-x is another root than (-1/3)^x.
(defun with-powers-collected (factors)
  (let ((number 1) (joined nil) (others nil))
    (dolist (factor factors)
      (let ((exponent (and (is-number-raised factor) ($expand (caddr factor)))))
        (if (null exponent) (push factor others)
            (let* ((base (fraction-from (cadr factor))) (terms (terms-in exponent))
                   (whole (or (find-if 'integerp terms) 0)) (rest (difference exponent whole)) (is-minus (has-minus rest))
                   (power (if is-minus (times -1 rest) rest)) (row (assoc power joined :test 'alike1)) (part (if is-minus (/ 1 base) base)))
              (setq number (* number (expt base whole)))
              (if row (setf (cdr row) (* (cdr row) part)) (push (cons power part) joined))))))
    (if (null joined) factors
        (append (if (= number 1) nil (list (number-of number))) (nreverse others)
                (mapcar (lambda (row) (list '(mexpt simp) (number-of (cdr row)) (car row))) joined)))))

; Roots of numbers stand above the line, and are one root: 2^(-1/2) is Sqrt[2]/2.
(defun product-tree (factors)
  (let ((number 1) (root 1) (others nil))
    (dolist (factor (with-powers-collected factors))
      (cond ((is-rational factor) (setq number (* number (fraction-from factor))))
            ((and (is-call factor 'mexpt) (integerp (cadr factor)) (> (cadr factor) 0) (is-call (caddr factor) 'rat))
             (multiple-value-bind (whole rest) (floor (fraction-from (caddr factor)))
               (setq number (* number (expt (cadr factor) whole)))
               (if (= rest 1/2) (setq root (* root (cadr factor)))
                   (push (list '(root) (cadr factor) rest) others))))
            (t (push factor others))))
    (multiple-value-bind (whole rest) (square-within root)
      (multiple-value-bind (signed-number signed-others) (with-sign-inside (* number whole) (nreverse others))
        (written-product signed-number rest (in-order-of-factors signed-others))))))
; The root of 18 is 3 Sqrt[2].
(defun square-within (n)
  (let ((whole 1))
    (loop for d from 2 to 1000 while (<= (* d d) n)
          do (loop while (zerop (mod n (* d d))) do (setq n (/ n (* d d)) whole (* whole d))))
    (values whole n)))

(defun written-product (number root others)
  (let* ((above (remove-if 'is-negative-power others)) (below (remove-if-not 'is-negative-power others))
         (top (abs (numerator number))) (bottom (denominator number)) (is-quotient (or below (/= bottom 1)))
         (trees (append (cond ((and (= top 1) (or above (/= root 1))) nil)
                              (is-quotient (list top))
                              (t (list (numerator number))))
                        (unless (= root 1) `((|Sqrt| ,root)))
                        (mapcar 'from-maxima above)
                        (unless (= bottom 1) `((|Power| ,bottom -1)))
                        (mapcar 'from-maxima below)))
         (signed (if (and (< number 0) (not (eql (car trees) (numerator number)))) (cons -1 trees) trees)))
    (if (cdr signed) (cons '|Times| signed) (car signed))))

; A minus before a difference turns it round: -(b - a) is a - b.
(defun with-sign-inside (number factors)
  (let ((sum (and (< number 0) (find-if 'takes-sign factors))))
    (if (null sum) (values number factors)
        (values (- number)
                (substitute (if (is-call sum 'mplus) (negated sum) (list '(mexpt) (negated (cadr sum)) (caddr sum))) sum factors)))))
(defun takes-sign (factor)
  (let ((sum (cond ((is-call factor 'mplus) factor) ((and (is-call factor 'mexpt) (is-call (cadr factor) 'mplus) (eql (caddr factor) -1)) (cadr factor)))))
    (and sum (or (some 'has-minus (cdr sum)) (and (is-call factor 'mplus) (some 'is-root (cdr sum)))))))
(defun negated (sum) (cons '(mplus) (mapcar (lambda (term) (times -1 term)) (cdr sum))))
(defun is-root (term)
  (or (and (is-call term 'mexpt) (is-call (caddr term) 'rat) (has-variables term)) (and (is-call term 'mtimes) (some 'is-root (cdr term)))))

; The order in which books write. In sums higher powers stand first, and a number last; in products a number stands
; first, and brackets last.

(defun degree-of (term)
  (cond ((is-call term 'mexpt)
         (cond ((integerp (caddr term)) (* (caddr term) (degree-of (cadr term))))
               ((is-call (caddr term) 'rat) (* (fraction-from (caddr term)) (degree-of (cadr term))))
               (t (if (has-variables term) 1/2 0))))
        ((is-call term 'mtimes) (let ((sum 0)) (dolist (factor (cdr term) sum) (incf sum (degree-of factor)))))
        ((is-call term 'mplus) (reduce 'max (mapcar 'degree-of (cdr term))))
        ((symbolp term) (if (has-variables term) 1 0))
        ((atom term) 0)
        (t (if (has-variables term) 1/2 0))))

(defun is-variable (symbol) (and (symbolp symbol) symbol (not (get symbol 'is-constant)) (get symbol 'head)))
(dolist (row *constants*) (when (cadr row) (setf (get (cadr row) 'is-constant) t)))
(defun has-variables (expression)
  (if (atom expression) (is-variable expression)
      (or (is-unknown-function expression) (some 'has-variables (cdr expression)))))
; Also those for any number, as the c₁ of a solution.
(defun has-letters (expression) (or (has-variables expression) (constants-of expression)))

(defun has-minus (term)
  (or (and (realp term) (< term 0)) (and (is-call term 'rat) (< (cadr term) 0))
      (and (is-call term 'mtimes) (has-minus (cadr term)))))

; The letters of a term, in order and as often as their powers say, decide where it stands among its equals.
(defun letters-of (term)
  (cond ((is-variable term) (list (symbol-name term)))
        ((atom term) nil)
        ((and (is-call term 'mexpt) (integerp (caddr term)) (< 0 (caddr term) 20))
         (let ((letters (letters-of (cadr term)))) (loop repeat (caddr term) append letters)))
        (t (sort (loop for part in (cdr term) append (letters-of part)) 'string<))))
(defun come-before (a b)
  (loop
    (cond ((null b) (return (and a t)))
          ((null a) (return nil))
          ((string/= (car a) (car b)) (return (and (string< (car a) (car b)) t))))
    (pop a) (pop b)))

(defvar *rises* nil "Whether lower powers stand first, as in a series.")

; The letter that has the highest power in a sum leads its terms: x^2 + p x + q. In a^2 + 2 a b + b^2 none does.
(defun leader-of (terms)
  (let ((highest 1) (leader nil))
    (dolist (term terms leader)
      (dolist (factor (factors-in term))
        (when (and (is-call factor 'mexpt) (is-variable (cadr factor)) (integerp (caddr factor)))
          (cond ((> (caddr factor) highest) (setq highest (caddr factor) leader (cadr factor)))
                ((and (= (caddr factor) highest) (not (eq (cadr factor) leader))) (setq leader nil))))))))
(defun power-in (term letter)
  (cond ((eq term letter) 1)
        ((is-call term 'mtimes) (reduce '+ (mapcar (lambda (factor) (power-in factor letter)) (cdr term))))
        ((and (is-call term 'mexpt) (eq (cadr term) letter) (integerp (caddr term))) (caddr term))
        (t 0)))

; Terms with constants of integration stand last, imaginary ones behind real ones, and roots behind letters.
(defun keys-of-term (term leader)
  (let ((constants (constants-of term)) (power (if leader (power-in term leader) 0)))
    (list (if constants (apply 'max constants) 0) (if (involves term '$%i) 1 0) (if *rises* power (- power))
          (if *rises* (degree-of term) (- (degree-of term))) (if (is-root term) 1 0) (letters-of term)
          (if (is-rational term) 0 (if (is-call term 'mtimes) 2 1)))))
(defun stands-before (a b)
  (loop for x in a for y in b
        do (cond ((listp x) (cond ((come-before x y) (return t)) ((come-before y x) (return nil))))
                 ((< x y) (return t))
                 ((> x y) (return nil)))))

; Thousands of terms nobody reads through: maxima's own order is good enough for them, backwards, and products of
; letters need no second look.
(defconstant most-sorted-terms 300)
(defun is-long (sum) (and (is-call sum 'mplus) (nthcdr most-sorted-terms (cdr sum))))
(defun long-sum-term (term)
  (let ((factors (and (is-call term 'mtimes) (mapcar 'plain-factor (cdr term)))))
    (if (and factors (not (member nil factors))) (cons '|Times| factors) (from-maxima term))))
(defun plain-factor (factor)
  (cond ((integerp factor) factor)
        ((symbolp factor) (get factor 'head))
        ((and (eq (caar factor) 'mexpt) (symbolp (cadr factor)) (typep (caddr factor) '(integer 2)))
         (let ((head (get (cadr factor) 'head))) (and head (list '|Power| head (caddr factor)))))))

(defun in-order-of-terms (terms)
  (let* ((leader (leader-of terms))
         (sorted (mapcar 'cdr (stable-sort (mapcar (lambda (term) (cons (keys-of-term term leader) term)) (reverse terms)) 'stands-before :key 'car))))
    (if (and (= (length sorted) 2) (has-minus (car sorted)) (not (has-minus (cadr sorted)))
             (not (is-root (cadr sorted))) (not (involves (cadr sorted) '$%i)) (null (constants-of (cadr sorted))))
        (reverse sorted)
        sorted)))

; Letters stand in the order in which the products of the request have them: b x, also where a x^2 has come before.
(defvar *places* 0)
(defun place-of (factor)
  (let ((letter (if (is-call factor 'mexpt) (cadr factor) factor))) (or (and (symbolp letter) (get letter 'place)) 0)))
(defun factors-written (tree) (if (and (consp tree) (eq (car tree) '|Times|)) (mapcan 'factors-written (cdr tree)) (list tree)))
(defun number-letters (tree &key (later 0) behind)
  (cond ((and (consp tree) (eq (car tree) '|Times|))
         (loop for (factor . others) on (factors-written tree) do (number-letters factor :later later :behind others)))
        ((and (consp tree) (symbolp (car tree)) (or (get (car tree) 'command) (get (car tree) 'operator)))
         (dolist (part (cdr tree)) (number-letters part :later later :behind behind)))
        ((and (consp tree) (consp (car tree)) (eq (caar tree) '|Derivative|)) (number-letters (cadr tree))) ; y', without a variable
        ; The variable of a function stands behind other letters: k t, where f[t] is wanted.
        ((consp tree) (dolist (part (cdr tree)) (number-letters part :later 1000)))
        ((and tree (symbolp tree) (not (get tree 'constant)))
         (let ((variable (variable-of tree)))
           (unless (get variable 'place)
             (incf *places*)
             (let ((next (first-place behind))) (setf (get variable 'place) (if next (- next (expt 2 (- *places*))) (+ later *places*)))))))))
(defun first-place (tree)
  (if (consp tree) (some 'first-place tree) (and tree (symbolp tree) (not (get tree 'constant)) (get (variable-of tree) 'place))))
(defun forget-places (tree)
  (cond ((consp tree) (mapc 'forget-places tree)) ((and tree (symbolp tree)) (remprop (variable-of tree) 'place))))

(defun rank-of-factor (factor)
  (let ((base (if (is-call factor 'mexpt) (cadr factor) factor)))
    (cond ((is-call factor 'root) 0)
          ((eq factor '$%i) 2)
          ((constants-of factor) 2)
          ((not (has-variables factor)) (if (is-call factor 'mplus) 1 0))
          ((atom base) (if (or (eq base '$%e) (and (consp factor) (has-variables (caddr factor)))) 4 3))
          ((is-call base 'mplus) 6)
          (t 5))))
(defun constant-term (factor)
  (let* ((sum (if (is-call factor 'mexpt) (cadr factor) factor)) (number (and (is-call sum 'mplus) (find-if 'is-rational (cdr sum)))))
    (if number (abs (fraction-from number)) 0)))
(defun keys-of-factor (factor)
  (let ((rank (rank-of-factor factor)))
    (if (= rank 6) (list rank (degree-of (if (is-call factor 'mexpt) (cadr factor) factor)) (constant-term factor)) (list rank (if (= rank 3) (place-of factor) 0) 0))))
(defun in-order-of-factors (factors)
  (mapcar 'cdr (stable-sort (mapcar (lambda (factor) (cons (keys-of-factor factor) factor)) factors) 'stands-before :key 'car)))

; Decimals.

; 3.14`3 for pi, rounded once: 0.12349 is 0.123 to three digits.
; Millions of digits before or behind the point, as of e^(10^6), would take minutes: a power of ten is taken out first.
(defun digits-text (number)
  (let* ((size (caddr number)) (outside (if (< (abs size) 10000) 0 (floor (* size 0.30103d0))))
         (exact (abs (fraction-in (if (zerop outside) number (with-many-digits `((mtimes) ,number ((mexpt) 10 ,(- outside))) nil (+ 30 *digits*))))))
         (power (floor (* (- (integer-length (numerator exact)) (integer-length (denominator exact))) 0.30103d0))))
    (if (zerop exact) "0."
        (let ((whole 0))
          (loop while (>= exact (expt 10 (1+ power))) do (incf power))
          (loop while (< exact (expt 10 power)) do (decf power))
          (setq whole (round (* exact (expt 10 (- *digits* 1 power)))))
          (when (= whole (expt 10 *digits*)) (incf power)) ; 0.9999
          (incf power outside)
          (let ((text (string-right-trim "0" (princ-to-string whole))))
            (format nil "~a~a.~a`~a~a" (if (minusp (cadr number)) "-" "") (char text 0) (subseq text 1) *digits* (if (zerop power) "" (format nil "*^~a" power))))))))

(defun to-decimals (expression)
  (cond ((or (is-call expression 'mlist 'mequal 'rule 'written '$matrix 'mlessp 'mgreaterp 'mleqp 'mgeqp))
         (cons (car expression) (mapcar 'to-decimals (cdr expression))))
        ((or (is-unit expression) (is-index expression)) expression)
        ((not (or (has-letters expression) (has-noun expression '$order))) (decimal-value expression))
        ((atom expression) expression)
        ((is-call expression 'mexpt)
         (destructuring-bind (base exponent) (cdr expression)
           (raised (if (eq base '$%e) base (to-decimals base)) (if (is-plain-exponent exponent) exponent (to-decimals exponent)))))
        ((is-unknown-function expression)
         (cons (car expression) (mapcar (lambda (given) (if (is-call given 'rat 'mlist) (to-decimals given) given)) (cdr expression))))
        ((is-call expression 'mtimes) ; a minus is a sign, and no number
         (let ((whole (with-number-inside expression)))
           (if (is-call whole 'mtimes)
               (product-of-all (mapcar (lambda (factor) (if (eql factor -1) -1 (to-decimals factor))) (with-powers-collected (cdr whole))))
               (to-decimals whole))))
        (t (with-parts 'to-decimals expression))))
; Sums of decimals have large whole numbers: -3*^-21 (8*^21 y - 2*^22) is 60 - 24 y. In 0.5 (x + 2), x has none.
(defun with-number-inside (product)
  (flet ((number-in (e) (product-of-all (remove-if 'has-letters (factors-in e)))))
    (let* ((number (number-in product)) (others (remove-if-not 'has-letters (cdr product))) (sums (remove-if-not (lambda (e) (is-call e 'mplus)) others)))
      (if (or (integerp number) (null sums) (cdr sums) (some (lambda (term) (member (number-in term) '(1 -1))) (cdar sums))) product
          (product-of-all (cons (sum-of-all (mapcar (lambda (term) (times number term)) (cdar sums))) (remove (car sums) others)))))))
; A square root has a sign of its own.
(defun is-plain-exponent (x) (or (integerp x) (and (is-call x 'rat) (= (caddr x) 2) (= (abs (cadr x)) 1))))
(defun is-unit (expression) (member expression '($%i $inf $minf $infinity $und $ind t nil)))

; Calculated with more digits than are shown, until those are the same twice. What numbers have been found is not
; known to more digits than theirs. Differences that stay nothing are 0, and what still changes has no value: 1/(sin(5)^2 + cos(5)^2 - 1)
; was -9 10^15.
(defvar *digits* nil)
(defun decimal-value (expression)
  (let* ((digits (and (not (holds-double expression)) *digits*)) (wanted (or digits 16)) (value (sure-decimals expression wanted)))
    (cond ((null value) expression)
          ((or (floatp value) (complexp value)) (maxima-number value))
          ((or digits (is-beyond-doubles value))
           (setq *digits* wanted)
           value)
          (t (fpprec1 nil 16) ($float value)))))
(defun is-beyond-doubles (value) (let ((bits (size-in-bits value))) (and bits (/= bits bits-of-zero) (> (abs bits) 1000))))
(defun holds-double (e) (or (floatp e) (and (consp e) (some 'holds-double (cdr e)))))
(defun sure-decimals (expression wanted)
  (let ((former nil) (most-digits (+ (if (is-special expression) 100 1000) (* 2 wanted))))
    (loop for digits = (+ wanted 15) then (* 2 digits)
          do (let ((value (let (($fpprec digits)) (attempt (fpprec1 nil digits) (as-bigfloat expression)))))
               (cond ((is-rational expression) (return value))
                     ((null (and value (size-in-bits value)))
                      (let ((short (and (is-special expression) (sure-double-at expression))))
                        (when (or short (> digits most-digits)) (return short)))) ; nil as of 1/0
                     ((and former (> (- (size-in-bits value) (size-in-bits (difference value former))) (* 3.33 wanted)))
                      (return (without-noise value former)))
                     ((> digits most-digits) (return (and (< (size-in-bits value) (- digits)) 0))))
               (setq former value)))))
; Maxima has Bessel functions and others for doubles alone. What is left of a difference of them has fewer digits, and one of which
; none is left tells nothing of what it stands in.
(defun sure-double-at (e &aux (value (number-at e)) (noise (noise-of-sum e)))
  (cond ((or (null value) (some (lambda (part) (parts-where (lambda (e) (<= (abs (or (number-at e) 1d300)) (noise-of-sum e))) part)) (cdr e))) nil)
        ((< noise (* 1d-14 (abs value))) value)
        (t (let ((*doubt* noise)) (in-sure-digits value)))))
(defun noise-of-sum (e) (if (is-call e 'mplus) (* 1d-15 (reduce '+ (cdr e) :key (lambda (term) (abs (or (number-at term) 0))))) -1))
; The angle of a root of a negative number comes with a root of 3.
; Parts come first: of roots within roots maxima takes seconds to find them at once, and of arcsin(-10^15) for ever.
(defun as-bigfloat (e)
  (let ((value ($bfloat (cond ((is-call e 'mplus 'mtimes) (with-parts 'as-bigfloat e))
                              ((is-call e 'mexpt) (raised (as-bigfloat (cadr e)) (if (is-rational (caddr e)) (caddr e) (as-bigfloat (caddr e)))))
                              ((is-call e '$realpart '$imagpart) (mfuncall (caar e) (as-bigfloat (cadr e))))
                              ((and (consp e) (get (caar e) 'calculation)) (call-of (caar e) (as-bigfloat (cadr e))))
                              (t e)))))
    (if (or (is-call value 'bigfloat) (is-special value)) value ($bfloat ($rectform value))))) ; parts of 2.5! grow without an end
; A real number that comes of complex ones has an imaginary part of nothing but last digits, which more digits change.
(defun without-noise (value former)
  (flet ((part (x before) (if (or (eql x 0) (> (+ 9 (size-in-bits (difference x before))) (size-in-bits x))) 0 x)))
    (plus (part ($realpart value) ($realpart former)) (times '$%i (part ($imagpart value) ($imagpart former))))))
; The power of two above the larger part of a complex number; nil for what is none.
(defconstant bits-of-zero (- (expt 10 1000)))
(defun size-in-bits (value)
  (let ((parts (mapcar '$bfloat (list ($realpart value) ($imagpart value))))) ; that of 2.5 + i is 1
    (and (every (lambda (part) (is-call part 'bigfloat)) parts)
         (loop for part in parts maximize (if (zerop (cadr part)) bits-of-zero (caddr part))))))
